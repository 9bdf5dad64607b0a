using Engine;

namespace Norq.Client;

static partial class PhoneDialogs
{
    public static void ShowToast(string text, bool isLong) => Log.Info("Phone", text);
    static void Open(Dialog dialog) => Log.Warning("Phone", $"{dialog.Title}: {dialog.Message}");
}
