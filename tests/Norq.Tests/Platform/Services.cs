using System;
using System.Collections.Generic;
using System.Threading;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq.Tests.Platforms;

/// <summary>Runs tests in the engine with the platform's services.</summary>
static class Services
{
    /// <param name="isFirstFrame">Whether the test itself runs the first frame of the services.</param>
    public static void Run(Action body, bool isFirstFrame = false) => TestEngine.Run(() =>
    {
        Globals.Register<Platform>();
        Globals.Initialize();
        if (!isFirstFrame) TestEngine.Frame();
        try
        {
            body();
        }
        finally
        {
            Globals.Revoke();
        }
    });

    /// <summary>Sends a message to the game, as a phone would, and runs a frame to deliver it. Each ' in the text becomes a ".</summary>
    public static void Send(string message, string text)
    {
        AndroidUtils.Reply(message, text.Replace('\'', '"'));
        TestEngine.Frame();
    }

    /// <summary>Runs frames until a condition is met that depends on real time.</summary>
    public static void WaitFor(Func<bool> happened)
    {
        for (int i = 0; !happened(); i++)
        {
            if (i > 5000) throw new TimeoutException();
            Thread.Sleep(1);
            TestEngine.Frame();
        }
    }
}

/// <summary>Replaces methods of the phone and records their calls, until it is disposed.</summary>
sealed class PhoneCalls : List<string>, IDisposable
{
    readonly PhoneClass _phone;
    readonly List<(string Method, Func<PhoneArguments, object?> Answer)> _replaced = [];

    public PhoneCalls(string className, params string[] methods)
    {
        _phone = PhoneClass.Of(className);
        foreach (string method in methods) Answer(method, null);
    }

    /// <summary>Makes a method return the result, and records its calls with their arguments as JSON, but with ' instead of ".</summary>
    public PhoneCalls Answer(string method, object? result)
    {
        _replaced.Add((method, _phone[method]!));
        _phone[method] = arguments =>
        {
            var values = new object?[arguments.Count];
            for (int i = 0; i < values.Length; i++) values[i] = arguments[i];
            Add(method + Json.Write(values).Replace('"', '\''));
            return result;
        };
        return this;
    }

    public void Dispose()
    {
        for (int i = _replaced.Count - 1; i >= 0; i--) _phone[_replaced[i].Method] = _replaced[i].Answer;
    }
}
