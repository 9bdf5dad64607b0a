namespace Norq.PlatformServices;

/// <summary>The device's identifiers. The phone may not know them yet, so it is asked again until it does.</summary>
public static class DeviceInfo
{
    static PhoneClass? s_instance;
    static string? s_uniqueIdentifier, s_advertisingIdentifier, s_vendorIdentifier;

    static PhoneClass? Instance => s_instance ??= AndroidUtils.GetClass("DeviceInfo");

    public static string GetUniverseUniqueIdentifier() => Get(ref s_uniqueIdentifier, "getUniverseUniqueIdentifier");
    public static string GetAdvertisingIdentifier() => Get(ref s_advertisingIdentifier, "getAdvertisingIdentifier");
    public static string GetVendorIdentifier() => Get(ref s_vendorIdentifier, "getVendorIdentifier");

    /// <summary>The phone reports errors as negative numbers. They are returned as multiples of 100: -3 becomes 300.</summary>
    public static int GetServiceStatus()
    {
        int status = Instance?.Call<int>("getServiceStatus") ?? 0;
        return status < 0 ? status * -100 : status;
    }

    static string Get(ref string? known, string method)
    {
        if (string.IsNullOrEmpty(known)) known = Instance?.Call<string>(method);
        return known ?? "";
    }
}
