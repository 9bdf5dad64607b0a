using System.Collections.Generic;
using System.IO;
using System.Text.Json;
using System.Text.RegularExpressions;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Answers some of the game's calls to the phone from a file, for tests and unattended runs.
/// The file is a JSON array of answers:
/// <code>
/// {"method": "utils.NativeUtils.GetNetworkState", "result": 2}
/// {"method": "ui.UiHandler.showAlertDialogWithMultipleButtons",
///  "reply": "AlertDialogClosed", "with": {"button-pressed": "Ok", "caller": "{3}"}}
/// </code>
/// "result" is the return value of the method.
/// "reply" is the name of a message that the game receives after the call.
/// "with" is the content of this message. "{0}" stands for the first argument of the call.
/// If a method has several answers, each call uses the next one, and the last one is repeated.
/// </summary>
static partial class ListedAnswers
{
    public static void Install(string file)
    {
        var answers = new Dictionary<string, Queue<JsonElement>>();
        foreach (JsonElement answer in JsonDocument.Parse(File.ReadAllBytes(file)).RootElement.EnumerateArray())
        {
            string method = answer.GetProperty("method").GetString()!;
            if (!answers.TryGetValue(method, out Queue<JsonElement>? queue)) answers.Add(method, queue = []);
            queue.Enqueue(answer);
        }
        foreach ((string method, Queue<JsonElement> queue) in answers)
        {
            int dot = method.LastIndexOf('.');
            PhoneClass.Of(method[..dot])[method[(dot + 1)..]] = arguments =>
                Answer(queue.Count > 1 ? queue.Dequeue() : queue.Peek(), arguments);
        }
    }

    static object? Answer(JsonElement answer, PhoneArguments arguments)
    {
        if (answer.TryGetProperty("reply", out JsonElement message))
        {
            string text = !answer.TryGetProperty("with", out JsonElement with) ? ""
                : with.ValueKind == JsonValueKind.String ? with.GetString()! : with.GetRawText();
            bool isJson = with.ValueKind == JsonValueKind.Object;
            string filled = Placeholder().Replace(text, match => Fill(arguments[int.Parse(match.Groups[1].ValueSpan)], isJson));
            AndroidUtils.Reply(message.GetString()!, filled);
        }
        return answer.TryGetProperty("result", out JsonElement result) ? ReadResult(result) : null;
    }

    static string Fill(object? argument, bool isJson)
    {
        string text = argument?.ToString() ?? "";
        return isJson ? JsonEncodedText.Encode(text).ToString() : text;
    }

    static object? ReadResult(JsonElement result) => result.ValueKind switch
    {
        JsonValueKind.String => result.GetString(),
        JsonValueKind.Number => result.GetInt32(),
        JsonValueKind.True => true,
        JsonValueKind.False => false,
        _ => null,
    };

    [GeneratedRegex(@"\{(\d+)\}")]
    private static partial Regex Placeholder();
}
