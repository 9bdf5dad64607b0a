namespace Norq.PlatformServices;

/// <summary>Where an account comes from. The names travel in JSON and to the phone's side.</summary>
public enum SocialPlatform { AuthLink, PhoneNumber, Google, Apple, SMSCode, Facebook, WeChat, Unknown }
