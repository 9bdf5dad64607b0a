namespace Norq.Client;
static class PhoneWebViews { public static void Install() { } }
