// Reading OpenDocument texts, a letter and a long book, beside a program that only unpacks their parts.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/stores/opendocument/class_ids.h"
#include "tests/support/asset_managers.h"
#include "tests/support/tagged_record.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

// Times a filter plug-in that reads a generated text document, and beside it an unzip run over the
// XML parts of an equal document. Text builds the file before the timed loop from an unpacked
// fixture, adding as many paragraphs as the benchmark argument says. The plug-in receives its
// stored options before it is initialized, and a pass counts only if the record has text and a
// picture could be fetched.
enum Length { kLetter = 3, kBook = 100'000 };  ///< In paragraphs.

/// The stored options that copy the text of text documents.
constexpr std::string_view kWholeText("reco\0\0\0\1\0\0\0\x14MTxtLong\x80\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 40);
// The length is given because the literal holds zero bytes, and a string_view made without it
// would end at the first one.
constexpr std::string_view kStart("reco\0\0\0\1\0\0\0\x14MTxtLong\xC0\0\x27\x10\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 40);

void run(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
}

struct Text {
  explicit Text(int64_t paragraphs) {
    startTestRuntime();
    run("cd '" + folder.path() + "' && unzip -q '" ODF_FIXTURES "/report.odt'");
    std::string content = folder.read("content.xml");
    std::string text;
    for (int64_t number = 0; number < paragraphs; ++number) {
      text += "<text:p text:style-name=\"Standard\">" + std::to_string(number) +
              " The quick brown fox jumps over the lazy dog.</text:p>";
    }
    // The paragraphs go just before the closing tag, behind the text of the fixture. Without that
    // tag, insert would throw for a position past the end.
    folder.write("content.xml", content.insert(content.find("</office:text>"), text));
    // zip keeps the order of the names, and mimetype belongs at the front of an OpenDocument
    // package.
    run("cd '" + folder.path() + "' && zip -qr text.odt mimetype META-INF *.xml Thumbnails Pictures");
  }

  const TempFolder folder;
  const std::string file = folder / "text.odt";
};

/// With its pictures, as when it is cataloged. At most twice what the other program takes.
void readDocument(benchmark::State& state, std::string_view copiedText) {
  const Text text(state.range(0));
  const AssetManagers managers;
  comregGetComponentsOfCategory(CATID_Filter);
  const auto module = createInstance<IPlugInModule>(CLSID_OpenDocumentFilter);
  const auto options = managers.settings->wrapper();
  options->setOptionBinaryValue("80F9DE6C-1575-4466-876D-180EB9DF752E"_guid, copiedText.data(), copiedText.size());
  module->Initialize(managers.stores, options);
  for (auto _ : state) {
    // Each time it is a file that nobody has read yet.
    std::filesystem::last_write_time(text.file, std::filesystem::file_time_type::clock::now());
    const auto document = managers.file(text.file);
    const auto record = makeObject<TaggedRecord>();
    module.as<IFilter>()->GetAssetInformation(document, 0, record);
    CInterfacePtr<IAssetParser> pictures;
    CInterfacePtr<IAssetAccess> picture;
    GUID type;
    managers.stores.as<IAssetStoreMgr2>()->GetAssetParser(document, pictures.out());
    // The parser is tested before use because the result of GetAssetParser isn't looked at. Only
    // S_OK will do, as S_FALSE is also a success code.
    const bool isRead = !record->texts[record_field_uid::kDocumentText].isEmpty() && pictures &&
                        pictures->Next(picture.out(), &type) == S_OK;
    if (!isRead) state.SkipWithError("not read");
  }
}
BENCHMARK_CAPTURE(readDocument, start, kStart)->Arg(kLetter)->Arg(kBook)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(readDocument, wholeText, kWholeText)->Arg(kBook)->Unit(benchmark::kMillisecond)->UseRealTime();

void unzipParts(benchmark::State& state) {
  const Text text(state.range(0));
  // The quotes leave the pattern to unzip instead of the shell. Starting the processes is part of
  // the time, which weighs most for the letter.
  for (auto _ : state) run("unzip -p '" + text.file + "' '*.xml' > /dev/null");
}
BENCHMARK(unzipParts)->Arg(kLetter)->Arg(kBook)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
