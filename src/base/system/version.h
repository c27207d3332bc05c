// The program's version as text. No state.
#pragma once

class CXString;

/// Major, minor and build number run together: "711".
bool secGetVersionString(CXString* text);
/// "7.1.1" when dotted.
bool secGetVersionString2(CXString* text, bool dotted);
