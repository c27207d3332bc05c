// ZIP archives: their directories, their members' data, and what Macintosh programs add to them.
#include "base/values/stream_access.h"
#include "fuzz/fuzz_target.h"
#include "plugins/stores/zip/zip_store.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

// Packs one small folder in four ways with the zip tool. The fuzz target then lists the members
// and reads their information, forks and data.
Inputs makeSeeds() {
  const TempFolder folder;
  Inputs seeds;
  folder.write("a.txt", "some text, some text");
  folder.write("b/a.txt", "more");
  // The lengths are given because the literals contain null bytes, and a string made from the
  // pointer alone would end at the first.
  folder.write("__MACOSX/._a.txt", std::string("\0\5\x16\7\0\2\0\0", 8) + std::string(17, '\0') + "\1" +
                                       std::string("\0\0\0\2\0\0\0\x26\0\0\0\4", 12) + "fork");
  for (const std::string options : {"", "-0", "-P pw", "-fd"}) {
    // The old archive is removed first, since zip would otherwise update it and keep entries made
    // with the previous options.
    const std::string command = "cd '" + folder.path() + "' && rm -f x.zip && zip -qr " + options + " x.zip .";
    if (std::system(command.c_str()) == 0) seeds.push_back(inputOf(folder.read("x.zip")));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const auto store = makeObject<CZipArchiveStore>();
  const auto record = makeObject<NotingRecord>();
  CInterfacePtr<IAssetParser> members;
  if (FAILED(store->GetAssetParserOfAsset(memoryAsset(u"a.zip", {data, size}), members.out()))) return 0;
  GUID type;
  // The end of the list may be S_FALSE, which SUCCEEDED would accept, so only S_OK continues.
  for (CInterfacePtr<IAssetAccess> member; members->Next(member.out(), &type) == S_OK;) {
    CInterfacePtr<IDataStream> content;
    CXString text;
    store->GetAssetInformation(member, record);
    member->GetMacTypeCreator(&text, &text);
    if (SUCCEEDED(member->OpenForkStream(StreamMode::kRead, content.out()))) streams::readAll(content, size);
    // A small archive can expand enormously, so reading is limited to 1 << 20 bytes, which is 1
    // MiB.
    if (SUCCEEDED(member->OpenDataStream(StreamMode::kRead, content.out()))) streams::readAll(content, 1 << 20);
  }
  return 0;
}
