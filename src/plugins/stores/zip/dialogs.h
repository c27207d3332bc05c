// The dialogs of the ZIP store. Any thread may call; they run on the main one.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/options/options.h"
#include "plugins/sdk/module/option_table.h"

struct PasswordPrompt {
  CXString member;
  CXString archive;
  bool maySkip;
};

enum class PasswordAnswer { kGiven, kSkipped, kCancelled };

/// Skipped where there is nobody to ask.
PasswordAnswer askForPassword(const PasswordPrompt& prompt, CXString* password);
void showWrongPassword();

/// Tells in which archive a member lies, and offers to show that file.
void showMemberLocation(const CXString& memberPath, IAssetAccess* archive);

struct ZipStoreOptions {
  int32_t nameEncoding = 20200;
  bool browsesJavaArchives = true;
  bool skipsEncrypted = false;
};

inline constexpr OptionTable kZipStoreOptions(
    Option("E2059107-69C8-405C-A25D-00AF78357067"_guid, &ZipStoreOptions::nameEncoding),
    Option("C3D8EECF-7143-4396-9116-977B5D38F755"_guid, &ZipStoreOptions::browsesJavaArchives),
    Option("0E8BE071-B811-4C03-90EE-2ED000D29929"_guid, &ZipStoreOptions::skipsEncrypted));

HRESULT setUpZipStore(IOptions* options, bool* changed);
