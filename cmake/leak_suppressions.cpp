/// Read by the leak checker. These two system libraries keep a few blocks that they never free.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig.so\nleak:libdbus-1.so\n"; }
