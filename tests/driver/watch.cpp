// Prints what others change in a catalog.
#include <poll.h>
#include <unistd.h>

#include <cstdio>

#include "base/thread/main_thread.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/fields/built_in_fields.h"
#include "services/sinks/catalog_sinks.h"
#include "tests/driver/commands.h"
#include "tests/driver/open_catalog.h"

namespace driver {
namespace {

constexpr uint32_t kPauseMs = 50;

void announce(char kind, const std::string& what) {
  std::printf("%c\t%s\n", kind, what.c_str());
  // Into a pipe, stdout would hold the line back until its buffer is full.
  std::fflush(stdout);
}

// The letter is part of the function, because the context already carries the collection.
template <char kKind>
void announceRecord(void* context, int32_t id) {
  CInterfacePtr<IAssetTag> record;
  const ErrorSilencer quiet;  // It may have gone since.
  if (!static_cast<CCatalogCollection*>(context)->getAssetTagByID(id, record.out())) return;
  const auto name = cataloging::textOf(record.as<IAssetInformation>(), record_field_uid::kRecordName);
  announce(kKind, name.value_or(CXString()).toUtf8());
}

// The record is gone and has no name to read, so its ID is printed.
void announceDeletion(void*, int32_t id) { announce('D', std::to_string(id)); }

void announceCategory(void*, int32_t, int32_t, CategoryType, const CXString& name) { announce('C', name.toUtf8()); }

bool inputHasEnded() {
  pollfd input{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
  char ignored[256];
  // Doesn't wait: poll() returns at once, and read() gives 0 or less at the end of the input or on
  // an error. Bytes that do arrive are thrown away.
  return ::poll(&input, 1, 0) > 0 && ::read(STDIN_FILENO, ignored, sizeof ignored) <= 0;
}

}  // namespace

bool watch(const std::string& path, Arguments) {
  const OpenCatalog catalog(path);
  if (!catalog) return false;
  // Declared after the catalog, the registrations are destroyed before it, so none outlives the
  // collection whose pointer it holds.
  SinkRegistration<CNotifyTableRecords> records;
  SinkRegistration<CNotifyDBCategories> categories;
  if (!records.listenTo(catalog->peekIAssetTagCollection(), Delivery::kMainThread, catalog.get(), announceRecord<'A'>,
                        announceRecord<'U'>, announceDeletion) ||
      !categories.listenTo(catalog->peekICategories(), Delivery::kMainThread, nullptr, announceCategory, nullptr,
                           nullptr, nullptr, nullptr, nullptr, nullptr, nullptr)) {
    return false;
  }
  // Comes once both are listening, so whoever waits for this line can make changes that will be
  // announced.
  std::puts("ready");
  std::fflush(stdout);
  while (!inputHasEnded()) waitAndRunMainThreadActions(kPauseMs);
  return true;
}

}  // namespace driver
