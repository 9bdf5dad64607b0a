using System.Collections.Immutable;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Text;

namespace Generators;

/// <summary>
/// Generates the code that creates, reads, writes and copies objects of [Stored] types.
/// The generated code also fills the engine's TypeTable, which finds types by name.
/// </summary>
[Generator]
public sealed class StoredFieldsGenerator : IIncrementalGenerator
{
    static readonly DiagnosticDescriptor s_error = new("STORED001", "Can't be stored", "{0}", "Stored", DiagnosticSeverity.Error, true);

    public void Initialize(IncrementalGeneratorInitializationContext context)
    {
        IncrementalValuesProvider<StoredEntry> entries = context.SyntaxProvider.ForAttributeWithMetadataName("Engine.StoredAttribute",
            static (node, _) => node is TypeDeclarationSyntax,
            static (found, _) => new StoredFieldsWriter((INamedTypeSymbol)found.TargetSymbol).Write());

        // Entries are compared by value, so those that haven't changed aren't written again.
        context.RegisterSourceOutput(entries, static (production, entry) =>
        {
            foreach (string error in entry.Errors.Split(['\n'], System.StringSplitOptions.RemoveEmptyEntries))
                production.ReportDiagnostic(Diagnostic.Create(s_error, entry.Location, error));
            production.AddSource($"Stored.{entry.FullName.Replace('+', '.')}.cs", SourceText.From(entry.Code, Encoding.UTF8));
        });
        // Generic types aren't added to the TypeTable, because fields of such a type refer directly to its generated code.
        IncrementalValuesProvider<StoredEntry> named = entries.Where(static entry => !entry.Path.Contains('<'));
        context.RegisterSourceOutput(named.Select(static (entry, _) => (entry.FullName, entry.Path)).Collect(), static (production, names) =>
        {
            if (names.Length > 0) production.AddSource("StoredTypes.cs", SourceText.From(WriteTable(names), Encoding.UTF8));
        });
    }

    static string WriteTable(ImmutableArray<(string FullName, string Path)> names)
    {
        StringBuilder code = new(StoredFieldsWriter.HEADER);
        code.Append("static class StoredTypes\n{\n    [global::System.Runtime.CompilerServices.ModuleInitializer]\n    internal static void Add()\n    {\n");
        foreach ((string fullName, string path) in names.OrderBy(name => name.FullName, System.StringComparer.Ordinal))
            code.Append($"        global::Engine.TypeTable.Add(\"{fullName}\", {path}.StoredEntry.Make);\n");
        return code.Append("    }\n}\n").ToString();
    }
}

/// <summary>The code generated for one [Stored] type. Path is the type's name in C# code.</summary>
record struct StoredEntry(string FullName, string Path, string Code, string Errors, string File, TextSpan Span, LinePositionSpan Lines)
{
    public Location Location => Location.Create(File, Span, Lines);
}
