using System.Collections.Generic;
using System.Globalization;
using System.Linq;
using System.Text;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchiveSystem
{
    const int LABEL_LENGTH = 32;

    /// <summary>Logs which bundles are in use and which are only kept in the cache, with estimates of their memory.</summary>
    public void PrintStats()
    {
        CultureInfo culture = CultureInfo.InvariantCulture;
        long parked = _lru.Sum(node => (long)SizeOf(node.index));
        var text = new StringBuilder();
        text.Append("Archive Usage Statistics:\n\n");
        text.Append(culture, $"Max Memory Size {Megabytes(_maxMemSize):0.00} MBs\n");
        text.Append(culture, $"Used Memory Size {Megabytes(_estimateMemSize - parked):0.00} MBs\n");
        text.Append(culture, $"Reserved Memory Size {Megabytes(parked):0.00} MBs\n\n");

        text.Append("Active:\n");
        IEnumerable<int> active = Enumerable.Range(0, _bundles.Length).Where(index => _bundles[index].Rc > 0);
        foreach (int index in active.OrderByDescending(SizeOf))
        {
            int owners = _requests.Count(request => request.archive == index);
            text.Append(culture, $"{Label(index)} {SizeOf(index) / 1024.0:0.00} KBs ");
            if (owners > 0) text.Append(culture, $"{owners} Owners ");
            text.Append(culture, $"{_bundles[index].Rc} References\n");
        }

        text.Append("\nLru Reserved:\n");
        int position = 0;
        foreach (LruNode node in _lru)
            text.Append(culture, $"{position++:000} {Label(node.index)} {SizeOf(node.index) / 1024.0:0.00} KBs\n");
        Log.Info("", text.ToString());
    }

    static double Megabytes(long bytes) => bytes / 1024.0 / 1024.0;

    /// <summary>
    /// Returns the bundle's name, or only the end of a long name, because names differ more at their end than at their beginning.
    /// </summary>
    string Label(int index)
    {
        string name = _manifest.items[index].name;
        return (name.Length > LABEL_LENGTH ? name[^LABEL_LENGTH..] : name).PadRight(LABEL_LENGTH);
    }
}
