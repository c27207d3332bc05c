/*
 * Gathers the catalogs that may have records of a file and searches them in turn. recordsOf()
 * begins with the record's own catalog and those beside it, and on the main thread adds the served
 * ones of other windows. Each served catalog is first put to ask(), which sends the files of
 * coming records along and keeps the answers in answers_ for a few seconds, so that a catalog
 * without records is skipped without a search. A server that is lost or silent can end it all with
 * an error, because a shorter list would look like a complete one.
 */
#include "operations/selection/shown_elsewhere.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/thread/main_thread.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/same_catalog.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/records_ahead.h"

namespace {

// Counts records, not files: of the next 100, those of other catalogs or without a file that opens
// drop out.
constexpr size_t kFilesAtOnce = 100;
/// Others may catalog a file while the run is busy with large ones before it.
constexpr std::chrono::seconds kAnswersHold{5};

CXString addressOf(CServer& server) {
  const ErrorSilencer quiet;
  CInterfacePtr<IUserInfo> user;
  CXString address;
  if (server.getUserInfo(user.out()) && user) user->getServerName(&address);
  return address;
}

CXString nameOf(ICatalog* catalog) {
  const ErrorSilencer quiet;
  CXString name;
  catalog->getCatalogName(&name);
  return name;
}

/// Adds the catalogs that other windows show of servers. Answers the server of one whose line is cut, or null.
CRefPtr<CServer> addServedPlaces(const CatalogPlace& own, std::vector<CatalogPlace>* places) {
  const ErrorSilencer quiet;
  for (const auto& window : openCollections()) {
    const auto records = CInterfacePtr(window->peekIAssetTagSuperCollection());
    CRefPtr<CServer> server;
    // Local windows and the run's own are left out here.
    if (!window->isRemote() || records == own.shownIn) continue;
    // The list may be half filled by now, but the caller gives up on this answer and doesn't use
    // it.
    if (window->getServer(server.out()) && server && server->wasCutOff()) return server;
    int32_t count = 0;
    if (records) records->countCatalogs(&count);
    for (int32_t index = 0; index < count; ++index) {
      CatalogPlace place{.env = own.env, .isElsewhere = true};
      // Looks at the place's catalog by reference, so it may be called only after getIndCatalog()
      // has filled that in. The order of the condition below sees to it. A catalog shown in two
      // windows is thus added once.
      const auto isIt = [&](const CatalogPlace& known) {
        return isServed(known.catalog) && isSameCatalog(known.catalog, place.catalog);
      };
      if (SUCCEEDED(records->getIndCatalog(index, place.catalog.out(), nullptr, nullptr, place.categories.out())) &&
          std::ranges::none_of(*places, isIt)) {
        places->push_back(std::move(place));
      }
    }
  }
  return nullptr;
}

/// Those of the catalog at hand whose turn comes next. What doesn't open now is asked for in its turn.
std::vector<AssetPtr> filesAhead(const SelectedRecord& record, std::span<const tRecordRec> left) {
  const ErrorSilencer quiet;
  std::vector<AssetPtr> files;
  const auto next = left.first(std::min(left.size(), kFilesAtOnce));
  const bool comesInGroups = record.superCollection && isServed(record.catalog);
  if (comesInGroups) readRecordsAhead(record.superCollection, next);
  for (const tRecordRec& id : next) {
    CInterfacePtr<IAssetTag> tag;
    // The file of the record at hand is left out, as ask() adds it itself.
    if (id.catalogID != record.id.catalogID || id == record.id ||
        FAILED(record.collection->getAssetTagByID(id.recordID, nullptr, tag.out()))) {
      continue;
    }
    // To open what lies inside other files takes long.
    AssetPtr file = cataloging::referenceDepth(tag) == 0 ? cataloging::accessOf(record.env, tag) : nullptr;
    if (file) files.push_back(std::move(file));
  }
  // Reading them has used them up, and the run is about to read them too.
  if (comesInGroups) readRecordsAhead(record.superCollection, next);
  return files;
}

}  // namespace

auto ShownElsewhere::ask(const CatalogPlace& served, const SelectedRecord& record, IAssetAccess* file,
                         std::span<const tRecordRec> left) -> std::optional<Answer> {
  const ErrorSilencer quiet;
  const auto path = localFilePath(file);
  if (!path) {
    const AssetPtr one(file);
    // Without a path there is no key to keep an answer under, so this file is asked for alone, and
    // each time anew. It may always have records; only the hidden ones are asked for.
    const auto hidden = CCataloger::haveHiddenRecords(served.env, served.catalog, served.categories, {&one, 1});
    return hidden ? std::optional(Answer{.mayHaveRecords = true, .someAreHidden = hidden->front()}) : std::nullopt;
  }
  auto& [catalog, answers] = answers_[served.catalog];
  // Holds on to the catalog, so that its address, the key of the map, can't pass to another
  // catalog during the run.
  catalog = served.catalog;
  const auto now = Clock::now();
  const auto known = answers.find(*path);
  // An answer 4 seconds old is used, one of 5 seconds is asked for again.
  if (known != answers.end() && now - known->second.time < kAnswersHold) return known->second;

  std::vector<AssetPtr> files = filesAhead(record, left);
  files.emplace_back(file);
  const auto found = CCataloger::mayHaveRecords(served.env, served.catalog, served.categories, files);
  const auto hidden = CCataloger::haveHiddenRecords(served.env, served.catalog, served.categories, files);
  // Each batch replaces the last, also when the server has given no answer, so nothing outdated
  // stays behind.
  answers.clear();
  if (!found || !hidden) return std::nullopt;
  for (size_t index = 0; index < files.size(); ++index) {
    if (const auto each = localFilePath(files[index])) answers[*each] = {(*found)[index], (*hidden)[index], now};
  }
  // Surely there, since the file was added to the batch and has a path.
  return answers[*path];
}

std::optional<std::vector<ShownElsewhere::Found>> ShownElsewhere::recordsOf(const SelectedRecord& record,
                                                                            IAssetAccess* file,
                                                                            std::span<const tRecordRec> left) {
  const CatalogPlace own{record.env, record.catalog, record.categories, record.superCollection};
  std::vector<CatalogPlace> places = own.withThoseBeside();
  const size_t local = places.size();
  // Other windows are looked at only from the main thread. Elsewhere the search keeps to the
  // places of the record's own window.
  if (const auto lost = isMainThread() ? addServedPlaces(own, &places) : nullptr) {
    reportError(SelectionError::kCatalogSilent, addressOf(*lost.get()));
    return std::nullopt;
  }

  std::vector<Found> all{{own, own.recordsOf(file)}};
  if (isServed(own.catalog)) {
    const auto answer = ask(own, record, file, left);
    // The own catalog is always in the result, even without records. If its server gives no
    // answer, its records count as not known.
    all.front().records.areKnown &= answer.has_value();
    all.front().records.someAreHidden = answer && answer->someAreHidden;
  }
  for (size_t index = 1; index < places.size(); ++index) {
    const CatalogPlace& place = places[index];
    const CXString name = nameOf(place.catalog);  // As long as it tells.
    // Local catalogs have nobody to ask and are always searched.
    const auto answer = isServed(place.catalog) ? ask(place, record, file, left) : Answer{.mayHaveRecords = true};
    // Skipped only on a clear no. A catalog that gave no answer goes on with empty records, for
    // the test below.
    if (answer && !answer->mayHaveRecords && !answer->someAreHidden) continue;
    FileRecords records = answer ? place.recordsOf(file) : FileRecords();
    records.someAreHidden = answer && answer->someAreHidden;
    // A file that can't be read is no fault of the other catalog.
    const bool isSilent = !records.areKnown && all.front().records.areKnown;
    // Silence from another window's catalog always ends the search. One beside the record's own
    // does so only if it can't be reached; otherwise it is listed with its records not known.
    if (isSilent && (index >= local || !isReachable(place.catalog))) {
      reportError(SelectionError::kCatalogSilent, name);
      return std::nullopt;
    }
    all.push_back({place, std::move(records)});
  }
  return all;
}
