namespace Norq.PlatformServices;

/// <summary>The ways to sign in. Their names must not change, because they are used in JSON and in calls to native code.</summary>
public enum SocialPlatform { AuthLink, PhoneNumber, Google, Apple, SMSCode, Facebook, WeChat, Unknown }
