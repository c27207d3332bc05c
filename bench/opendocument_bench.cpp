// Reading OpenDocument texts, a letter and a long book, beside a program that only unpacks their parts.
#include <benchmark/benchmark.h>

#include "plugins/stores/opendocument/class_ids.h"
#include "tests/support/asset_managers.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

enum Length { kLetter = 3, kBook = 100'000 };  ///< In paragraphs.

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
    folder.write("content.xml", content.insert(content.find("</office:text>"), text));
    run("cd '" + folder.path() + "' && zip -qr text.odt mimetype META-INF *.xml Thumbnails");
  }

  const TempFolder folder;
  const std::string file = folder / "text.odt";
};

/// At most twice what the other program takes.
void readDocument(benchmark::State& state) {
  const Text text(state.range(0));
  const AssetManagers managers;
  const auto filter = loadFilter(CLSID_OpenDocumentFilter);
  filter.as<IPlugInModule>()->Initialize(managers.stores, nullptr);
  for (auto _ : state) {
    const auto record = readWith(filter, managers.file(text.file));
    if (!record || record->texts[record_field_uid::kTitle].isEmpty()) state.SkipWithError("not read");
  }
}
BENCHMARK(readDocument)->Arg(kLetter)->Arg(kBook)->Unit(benchmark::kMillisecond)->UseRealTime();

void unzipParts(benchmark::State& state) {
  const Text text(state.range(0));
  for (auto _ : state) run("unzip -p '" + text.file + "' '*.xml' > /dev/null");
}
BENCHMARK(unzipParts)->Arg(kLetter)->Arg(kBook)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
