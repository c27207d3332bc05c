// Apart from `main`, since the linker draws this file into every sanitized program, also one with a `main` of its own.

/// Read by the leak checker. These two system libraries keep a few blocks that they never free.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig.so\nleak:libdbus-1.so\n"; }
