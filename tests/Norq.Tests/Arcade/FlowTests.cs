/*
 * Runs trees of sequences, parallels, repeats and branches and compares both their outcome and the
 * order in which their children were called. Check is the common path: it runs one tree twice on a
 * director and compares a text such as "SUCCESS 2", the final status and the number of steps after
 * entry, together with the notes. A count of 0 means that the tree ended on entry.
 */
using System.Collections.Generic;
using Norq.Arcade;
using Xunit;
using static Norq.Arcade.Action.Status;
using static Norq.Tests.Arcade.TestGraph;

namespace Norq.Tests.Arcade;

/// <summary>Actions that consist of other actions.</summary>
public class FlowTests
{
    readonly List<string> _notes = [];

    ActionData Does(string name, Action.Status entry = SUCCESS, params Action.Status[] steps) => new NotedData(_notes, name, entry, steps);
    /// <summary>
    /// Each access creates new data, so two uses of Done in one tree are separate actions.
    /// </summary>
    ActionData Done => Does("done");
    ActionData Fails => Does("fails", FAILURE);
    /// <summary>Still runs after OnEnter, and succeeds in the second call of OnExecute.</summary>
    ActionData Slow => Does("slow", RUNNING, RUNNING, SUCCESS);
    ActionData Breaks => Does("breaks", RUNNING, FAILURE);

    /// <summary>
    /// A negative number of repeats sets no limit; then only the condition or a failing child ends
    /// the loop.
    /// </summary>
    static ActionData Repeat(int repeats, ActionData? child, bool condition = true) =>
        new RepeatData { repeats = Number(repeats), condition = Is(condition), child = child };
    static ActionData Sequence(params ActionData?[] actions) => new SequenceData { sequence = actions };
    static ActionData Parallel(params ActionData?[] actions) => new ParallelData { actions = actions };

    void Check(string result, string notes, ActionData action) => TestEngine.Run(() =>
    {
        // The director only serves as the owner of the run. Its own event is never fired and
        // leaves no notes.
        Director director = Make(Done);
        for (int i = 0; i < 2; i++) // the second run reuses the action objects of the first
        {
            _notes.Clear();
            Assert.Equal((result, notes), (Run(director, action), string.Join(" ", _notes)));
        }
    });

    [Fact]
    public void Sequences_run_until_an_action_fails()
    {
        Check("SUCCESS 1", "", Sequence());
        // A missing array fails on entry, whereas an empty one succeeds in its first step.
        Check("FAILURE 0", "", new SequenceData());
        // null is skipped. Step 1 enters done and slow and steps slow once; step 2 finishes slow
        // and enters the last action.
        Check("SUCCESS 2", "done+ slow+ slow slow slow- done+", Sequence(Done, null, Slow, Done));
        Check("FAILURE 1", "done+ fails+", Sequence(Done, Fails, Done));
        Check("FAILURE 2", "slow+ slow slow slow- breaks+ breaks breaks-", Sequence(Slow, Breaks, Done));
    }

    [Fact]
    public void Parallel_actions_last_as_long_as_the_longest()
    {
        Check("SUCCESS 0", "", Parallel());
        Check("SUCCESS 0", "", Parallel(null, null));
        Check("FAILURE 0", "", new ParallelData());
        // One success is enough for the whole; it fails only if no child succeeds.
        Check("SUCCESS 0", "fails+ done+", Parallel(Fails, Done));
        Check("FAILURE 0", "fails+ fails+", Parallel(Fails, Fails));
        // The children are entered together. Step 1 ends breaks, and step 2 ends slow.
        Check("SUCCESS 2", "slow+ breaks+ done+ slow breaks breaks- slow slow-", Parallel(Slow, Breaks, Done));
        // The null entry does not count as a success, although a list of nothing but nulls
        // succeeds.
        Check("FAILURE 1", "breaks+ fails+ breaks breaks-", Parallel(Breaks, null, Fails));
    }

    /// <summary>Even if the repeated action succeeds immediately, it is started only once per step.</summary>
    [Fact]
    public void Repeats_start_at_most_one_round_per_step()
    {
        // Unlike a sequence, a repeat also steps a child that succeeded on entry, hence "done
        // done-" in each round.
        Check("SUCCESS 3", "done+ done done- done+ done done- done+ done done-", Repeat(3, Done));
        Check("SUCCESS 4", "slow+ slow slow slow- slow+ slow slow slow-", Repeat(2, Slow));
        Check("SUCCESS 0", "", Repeat(0, Done));
        Check("SUCCESS 0", "", Repeat(3, Done, condition: false));
        Check("FAILURE 0", "", Repeat(3, null));
        Check("FAILURE 1", "fails+", Repeat(-1, Fails));
        // If the repeated action itself runs other actions, it must not start them twice in the same step.
        Check("SUCCESS 2", "done+ done+", Repeat(2, new BranchData { condition = Is(true), btrue = Done }));
        // A child that does nothing still uses one step per round, so such a loop can't spin
        // within a frame.
        Check("SUCCESS 2", "", Repeat(2, Repeat(0, Done)));
        Check("SUCCESS 2", "", Repeat(2, Parallel()));
    }

    [Fact]
    public void Conditions_follow_variables_that_change_during_a_run()
    {
        ArcadeParamBool isOpen = Is(true), isDone = Is(false);
        static ActionData Set(ArcadeParamBool variable, bool value) => new SetBooleanData { variable = variable, boolean = value };
        ActionData branch = new BranchData { condition = isDone, btrue = Set(isOpen, false), bfalse = Slow };
        // The first round waits for the slow action, the second one ends the loop.
        ActionData rounds = new RepeatData { repeats = Number(-1), condition = isOpen, child = Sequence(branch, Set(isDone, true)) };
        // Check runs the tree twice and the first run leaves isOpen false and isDone true, so both
        // must be reset here.
        ActionData open = Sequence(Set(isOpen, true), Set(isDone, false));
        // Slow takes steps 1 and 2, then isDone becomes true. In step 3 the branch sets isOpen to
        // false, which ends the loop.
        Check("SUCCESS 3", "slow+ slow slow slow-", Sequence(open, rounds));
        // isDone is still true from the runs above, so the missing btrue is chosen, and that
        // counts as success.
        Check("SUCCESS 0", "", new BranchData { condition = isDone, bfalse = Done });
    }
}
