namespace Norq.PlatformServices;

/// <summary>The service to which an account belongs. The names are used in JSON and in calls to the phone.</summary>
public enum SocialPlatform { AuthLink, PhoneNumber, Google, Apple, SMSCode, Facebook, WeChat, Unknown }
