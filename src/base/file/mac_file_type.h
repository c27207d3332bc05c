// The classic Mac OS type and creator codes of file formats. No state.
#pragma once

class CXString;

/// By MIME type, else by extension (without dot); either may be empty and case does not count.
/// The results have four characters and are set only for a known format.
bool utlGetMacTypeAndCreator(const CXString& mimeType, const CXString& extension, CXString* type, CXString* creator);
