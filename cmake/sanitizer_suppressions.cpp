/// Read by the leak checker. These two system libraries keep a few blocks that they never free, and so does the C
/// library when locales lie in a folder of their own.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so\nleak:libdbus-1.so\nleak:__argz_add_sep\n";
}

/// Qt, its libraries and FFmpeg order their threads with atomics that ThreadSanitizer cannot see, so what they
/// allocate, copy and free themselves looks like a race. Our own code is still checked when they call it.
extern "C" const char* __tsan_default_suppressions() {
  return "called_from_lib:libQt6Core.so\n"
         "called_from_lib:libQt6Gui.so\n"
         "called_from_lib:libQt6Widgets.so\n"
         "called_from_lib:libQt6DBus.so\n"
         "called_from_lib:libQt6XcbQpa.so\n"
         "called_from_lib:libfontconfig.so\n"
         "called_from_lib:libharfbuzz.so\n"
         "called_from_lib:libglib-2.0.so\n"
         "called_from_lib:libxcb.so\n"
         "called_from_lib:libavcodec.so\n"
         "called_from_lib:libavutil.so\n";
}

/// For the variables that each thread has of a module loaded later, ThreadSanitizer takes the bytes in front of them
/// for their address and size. Now and then it then clears the memory of something else, or ends the program.
extern "C" const char* __tsan_default_options() { return "intercept_tls_get_addr=0"; }
