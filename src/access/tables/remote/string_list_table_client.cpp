/*
 * Stands in for a string list on a server: reads are answered from a copy of the whole list,
 * changes are sent as messages. `strings` fetches the copy on demand and `handleNotice` drops it
 * when the server reports a change, so the next read fetches it anew. If there is no copy, or it
 * lacks the wanted entry, the read goes to the server as a single request. Changes never touch the
 * copy themselves; they rely on the notice for that.
 */
#include "access/tables/remote/string_list_table_client.h"

#include "access/tables/remote/string_list_protocol.h"

using namespace remote;
using namespace string_list_key;
namespace message = string_list_message;

HRESULT CStringListTableClient::attachTarget(ITarget* target) { return attach(target, message::kRegistration); }

CStringListTableClient::Strings CStringListTableClient::strings() {
  // Once a request for the whole list has failed, this stays false, and later reads go straight to
  // single requests.
  if (!comesWhole_) return nullptr;
  const auto load = [&]() -> std::optional<Strings> {
    // A server may be unable to hand out the whole list. The caller can still get its answer
    // another way, so no error may remain from the attempt.
    const ErrorSilencer singleRequestsMayDo;
    const auto answer = ask(message::kGetAll);
    // An answer that arrives but cannot be parsed gives a null list inside a filled optional. That
    // leaves `comesWhole_` true, unlike a request that fails.
    if (answer) return ServedStrings::read(answer);
    comesWhole_ = false;
    return std::nullopt;
  };
  // Both kinds of failure become null here, which callers take as the sign to ask for the single
  // value.
  return answerOf(strings_, load).value_or(nullptr);
}

// ---- Reading. What the list lacks is asked of the server, whose error tells why.

HRESULT CStringListTableClient::countStrings(int32_t* count) {
  if (!count) return fail(AccessError::kBadArgument);
  const Strings known = strings();
  if (!known) return fetch(message::kCount, {}, kCount, count);
  *count = known->count();
  return S_OK;
}

HRESULT CStringListTableClient::getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text,
                                            bool* exact) {
  const Strings known = strings();
  // `entry` points into `known`, whose shared ownership keeps it valid even if a notice on another
  // thread drops `strings_` meanwhile.
  if (const ServedStrings::Entry* entry = known ? known->at(position) : nullptr) {
    if (id) *id = entry->id;
    const CXString& found = entry->textIn(language, exact);
    if (text) *text = found;
    return S_OK;
  }
  const auto answer = ask(message::kGetAt, packs::record(kPosition, position, kLanguage, language));
  // Each output is optional: a null pointer skips its value, while a wanted value that is missing
  // from the answer makes the call fail.
  return toResult(answer && (!id || packs::read(answer, kID, id)) && (!exact || packs::read(answer, kExact, exact)) &&
                  (!text || packs::read(answer, kText, text)));
}

HRESULT CStringListTableClient::getStringByID(int32_t id, uint8_t language, CXString* text, bool* exact) {
  if (!text) return fail(AccessError::kBadArgument);
  const Strings known = strings();
  if (const ServedStrings::Entry* entry = known ? known->find(id) : nullptr) {
    *text = entry->textIn(language, exact);
    return S_OK;
  }
  const auto answer = ask(message::kGet, packs::record(kID, id, kLanguage, language));
  return toResult(answer && (!exact || packs::read(answer, kExact, exact)) && packs::read(answer, kText, text));
}

HRESULT CStringListTableClient::getTableName(CXString* name) { return fetch(message::kGetName, {}, kText, name); }

// ---- Changing. The server's notice comes before its answer, so the strings are right when these return.

HRESULT CStringListTableClient::add(int32_t code, const Body& request, int32_t* id) const {
  // Received in a local, so that the caller may pass null for `id`, and `*id` is written only on
  // success.
  int32_t added = 0;
  if (FAILED(fetch(code, request, kID, &added))) return E_FAIL;
  if (id) *id = added;
  return S_OK;
}

HRESULT CStringListTableClient::appendString(uint8_t language, const CXString& text, int32_t* id) {
  return add(message::kAppend, packs::record(kText, text, kLanguage, language), id);
}

HRESULT CStringListTableClient::insertStringAt(uint8_t language, const CXString& text, int32_t position, int32_t* id) {
  return add(message::kInsertAt, packs::record(kText, text, kPosition, position, kLanguage, language), id);
}

HRESULT CStringListTableClient::insertStringBeside(uint8_t language, const CXString& text, int32_t neighbourID,
                                                   StringPlacement placement, int32_t* id) {
  return add(message::kInsertBeside,
             packs::record(kText, text, kNeighbourID, neighbourID, kPlacement, placement, kLanguage, language), id);
}

HRESULT CStringListTableClient::appendStringWithID(uint8_t language, const CXString& text, int32_t id) {
  // The caller has chosen the ID, so no answer has to be read, and `tell` suffices where the
  // variants without an ID need `add`.
  return tell(message::kAppendWithID, packs::record(kText, text, kLanguage, language, kID, id));
}

HRESULT CStringListTableClient::insertStringAtWithID(uint8_t language, const CXString& text, int32_t position,
                                                     int32_t id) {
  return tell(message::kInsertAtWithID, packs::record(kText, text, kPosition, position, kLanguage, language, kID, id));
}

HRESULT CStringListTableClient::insertStringBesideWithID(uint8_t language, const CXString& text, int32_t neighbourID,
                                                         StringPlacement placement, int32_t id) {
  return tell(message::kInsertBesideWithID, packs::record(kText, text, kNeighbourID, neighbourID, kPlacement, placement,
                                                          kLanguage, language, kID, id));
}

HRESULT CStringListTableClient::setString(int32_t id, uint8_t language, const CXString& text) {
  return tell(message::kSetText, packs::record(kID, id, kText, text, kLanguage, language));
}

HRESULT CStringListTableClient::removeStringAt(int32_t position) {
  return tell(message::kRemoveAt, packs::record(kPosition, position));
}

HRESULT CStringListTableClient::removeStringByID(int32_t id) { return tell(message::kRemove, packs::record(kID, id)); }

// ---- Notices

HRESULT CStringListTableClient::handleNotice(int32_t code, IPack* notice) {
  // Comes before anything that can fail, so even a notice that cannot be read makes the next read
  // fetch the list again. It also comes before the relay, so a listener that reads the list from
  // its callback does not get the old strings.
  strings_.drop();
  int32_t id = 0;
  int32_t position = 0;
  if (!packs::read(notice, kID, &id)) return E_FAIL;
  switch (code) {
    case notice::kEntryAdded:
      // Only this notice carries a position; the others name the string by its ID alone.
      return packs::read(notice, kPosition, &position) ? relay(&INotifyStringListTable::stringAdded, id, position)
                                                       : E_FAIL;
    case notice::kEntryUpdated:
      return relay(&INotifyStringListTable::stringChanged, id);
    case notice::kEntryDeleted:
      return relay(&INotifyStringListTable::stringRemoved, id);
    default:
      return fail(AccessError::kUnknownMessage);
  }
}
