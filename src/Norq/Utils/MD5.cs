using System;

namespace Norq.Utils.Encoding;

/// <summary>The MD5 digest of a text in UTF-8, as 32 upper-case hexadecimal digits.</summary>
public static class MD5
{
    public static string Calculate(string text) =>
        Convert.ToHexString(System.Security.Cryptography.MD5.HashData(System.Text.Encoding.UTF8.GetBytes(text)));
}
