/*
 * Loads the plain text options from an option store and saves them to it, one integer per key.
 * Loading starts from the defaults, and a value that is absent or cannot be read leaves its
 * default standing.
 */
#include "plugins/filters/text/text_options.h"

#include "interfaces/options/options.h"

namespace {

// Stored choices are found by these keys alone, so a changed key loses what users have saved.
constexpr GUID kCopyText = "EBB260A6-E727-49AB-A143-0D1BF8AB3B12"_guid;
constexpr GUID kMaximumLength = "BE755789-9E79-4DA1-9BD3-8E291AB9B50C"_guid;
constexpr GUID kDropBlankLines = "329150C0-BC4A-470A-A007-E7A508242968"_guid;
constexpr GUID kPreviewSize = "EA289062-9D54-4196-9AF2-5E1B904EEAF1"_guid;

template <class T>
void read(IOptions* options, const GUID& key, T& value) {
  bool present = false;
  int32_t stored = 0;
  if (FAILED(options->optionHasValue(key, &present)) || !present) return;
  if (SUCCEEDED(options->getOptionIntegerValue(key, &stored))) value = static_cast<T>(stored);
}

}  // namespace

CPlainTextOptions CPlainTextOptions::load(IOptions* options) {
  CPlainTextOptions loaded;
  if (!options) return loaded;
  read(options, kCopyText, loaded.copyText);
  read(options, kMaximumLength, loaded.maximumLength);
  read(options, kDropBlankLines, loaded.dropBlankLines);
  read(options, kPreviewSize, loaded.previewSize);
  if (!isPreviewSize(loaded.previewSize)) loaded.previewSize = CPlainTextOptions().previewSize;
  return loaded;
}

void CPlainTextOptions::save(IOptions* options) const {
  if (!options) return;
  options->setOptionIntegerValue(kCopyText, copyText);
  // Lengths above INT32_MAX are stored as negative numbers and come back whole through the cast in
  // read(): 3000000000 is stored as -1294967296.
  options->setOptionIntegerValue(kMaximumLength, static_cast<int32_t>(maximumLength));
  options->setOptionIntegerValue(kDropBlankLines, dropBlankLines);
  options->setOptionIntegerValue(kPreviewSize, previewSize);
}
