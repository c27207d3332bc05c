/*
 * Takes a client's messages for a string list, checks their values and calls the list that the
 * request names. `messages` ties each code to its handler and to the right it takes, and `mayUse`
 * decides on that right. Handlers that store a text run inside `naming`, which sees to the filter
 * names afterwards; changing or removing an existing string also calls `keepsFilterNames`
 * beforehand. Changes in the list come back through the three notice methods, which broadcast them
 * to the client.
 */
#include "access/tables/remote/string_list_table_server.h"

#include "access/remote/remote_error.h"
#include "access/tables/remote/string_list_protocol.h"

using namespace remote;
using namespace string_list_key;
namespace message = string_list_message;

namespace {

/// The text of a request and its language.
struct Text {
  CXString text;
  uint8_t language = 0;
};

template <class Request>
std::optional<Text> textOf(const Request& request) {
  const auto text = packs::get<CXString>(request.pack, kText);
  // The range makes the cast below lossless. Without it, 263 would be taken for language 7.
  const auto language = request.number(kLanguage, 0, UINT8_MAX);
  if (!text || !language) return std::nullopt;
  return Text{*text, static_cast<uint8_t>(*language)};
}

/// Where a request wants its string: beside another one.
struct Place {
  int32_t neighbourID = 0;
  StringPlacement placement = StringPlacement::kBefore;
};

template <class Request>
std::optional<Place> placeOf(const Request& request) {
  const auto neighbour = packs::get<int32_t>(request.pack, kNeighbourID);
  // Only 0 and 1 pass, so the cast below cannot make a placement out of some other number.
  const auto placement = request.number(kPlacement, 0, 1);
  if (!neighbour || !placement) return std::nullopt;
  return Place{*neighbour, static_cast<StringPlacement>(*placement)};
}

}  // namespace

/// A filter may have named the string before there was one, or before it had its text.
template <auto add>
HRESULT CStringListTableServer::naming(const Request& request) {
  // The change runs first, because the string must be stored before a filter's name can be matched
  // to it. Any failure of it reaches the client as E_FAIL.
  if (FAILED((this->*add)(request))) return E_FAIL;
  // From here on the call succeeds whatever `keepsFilterNames` says. A client that was told of a
  // failure could add the same string a second time.
  const ErrorSilencer theStringIsStored;
  keepsFilterNames();
  return S_OK;
}

std::span<const CStringListTableServer::Message> CStringListTableServer::messages() const {
  using enum Takes;
  using Self = CStringListTableServer;
  // Each row gives the code, the handler, what the message takes and the right it needs; rows that
  // end early use the defaults of `Message`. `naming` is instantiated once for each handler it
  // wraps, so a new message that stores a text has to be wrapped here too.
  static constexpr Message kMessages[] = {
      {message::kCount, &Self::count},
      {message::kGetAt, &Self::getAt, kPack},
      {message::kGet, &Self::get, kPack},
      {message::kAppend, &Self::naming<&Self::append>, kPack, kMayAddStrings},
      {message::kInsertAt, &Self::naming<&Self::insertAt>, kPack, kMayAddStrings},
      {message::kInsertBeside, &Self::naming<&Self::insertBeside>, kPack, kMayAddStrings},
      {message::kAppendWithID, &Self::naming<&Self::appendWithID>, kPack, kMayAddStrings},
      {message::kInsertAtWithID, &Self::naming<&Self::insertAtWithID>, kPack, kMayAddStrings},
      {message::kInsertBesideWithID, &Self::naming<&Self::insertBesideWithID>, kPack, kMayAddStrings},
      {message::kSetText, &Self::naming<&Self::setText>, kPack, kMayChangeSettings},
      {message::kRemoveAt, &Self::removeAt, kPack, kMayChangeSettings},
      {message::kRemove, &Self::remove, kPack, kMayChangeSettings},
      {message::kGetName, &Self::getName},
      {message::kRegistration, &Self::registerClient, kPack},
      {message::kGetAll, &Self::getAll},
  };
  return kMessages;
}

bool CStringListTableServer::mayUse(Right right, const Request& request) {
  // `kMayAddStrings` is this class's own value, one past `kMayChangeSettings`, so it must not be
  // passed on to the base class. Whoever may neither create nor modify records is measured by the
  // right to change settings instead.
  return right == kMayAddStrings
             ? hasPermission(request, permission::kCreateRecords) ||
                   hasPermission(request, permission::kModifyRecords) || PartStub::mayUse(kMayChangeSettings, request)
             : PartStub::mayUse(right, request);
}

// ---- Reading

HRESULT CStringListTableServer::count(const Request& request) {
  return answerWith(request, &IStringListTable::countStrings, kCount);
}

HRESULT CStringListTableServer::getName(const Request& request) {
  return answerWith(request, &IStringListTable::getTableName, kText);
}

HRESULT CStringListTableServer::getAt(const Request& request) {
  // Only negative positions are refused here. Whether the list reaches that far is for
  // `getStringAt` to say.
  const auto position = request.number(kPosition, 0);
  const auto language = request.number(kLanguage, 0, UINT8_MAX);
  int32_t id = 0;
  CXString text;
  bool exact = false;
  // The order matters: both optionals must be known to hold a value before they are dereferenced.
  return position && language &&
                 SUCCEEDED(request.object->getStringAt(*position, static_cast<uint8_t>(*language), &id, &text, &exact))
             ? packs::record(kID, id, kText, text, kExact, exact).handOut(request.reply)
             : E_FAIL;
}

HRESULT CStringListTableServer::get(const Request& request) {
  // Read without a range, unlike the position: any 32-bit number can be asked for, and the list
  // decides whether it knows it.
  const auto id = packs::get<int32_t>(request.pack, kID);
  const auto language = request.number(kLanguage, 0, UINT8_MAX);
  CXString text;
  bool exact = false;
  return id && language && SUCCEEDED(request.object->getStringByID(*id, static_cast<uint8_t>(*language), &text, &exact))
             ? packs::record(kText, text, kExact, exact).handOut(request.reply)
             : E_FAIL;
}

HRESULT CStringListTableServer::getAll(const Request& request) {
  const auto whole = request.object.as<IStringListTable2>();
  // The list writes the reply itself, so its form must be the one `ServedStrings::read` parses:
  // items keyed by ID, each holding texts keyed by language. A failure here leads the client to
  // use single requests from then on.
  return whole ? whole->getAllStrings(request.reply) : fail(RemoteError::kMissingInterface);
}

// ---- Changing

HRESULT CStringListTableServer::append(const Request& request) {
  const auto text = textOf(request);
  int32_t id = 0;
  // The list has chosen the ID, and the client's `add` fails without it, so it has to be in the
  // reply.
  return text && SUCCEEDED(request.object->appendString(text->language, text->text, &id))
             ? packs::record(kID, id).handOut(request.reply)
             : E_FAIL;
}

HRESULT CStringListTableServer::insertAt(const Request& request) {
  const auto text = textOf(request);
  const auto position = request.number(kPosition, 0);
  int32_t id = 0;
  return text && position && SUCCEEDED(request.object->insertStringAt(text->language, text->text, *position, &id))
             ? packs::record(kID, id).handOut(request.reply)
             : E_FAIL;
}

HRESULT CStringListTableServer::insertBeside(const Request& request) {
  const auto text = textOf(request);
  const auto place = placeOf(request);
  int32_t id = 0;
  // A request that lacks its text, language, neighbour or placement ends here, before the list is
  // touched.
  return text && place &&
                 SUCCEEDED(request.object->insertStringBeside(text->language, text->text, place->neighbourID,
                                                              place->placement, &id))
             ? packs::record(kID, id).handOut(request.reply)
             : E_FAIL;
}

HRESULT CStringListTableServer::appendWithID(const Request& request) {
  const auto text = textOf(request);
  const auto id = packs::get<int32_t>(request.pack, kID);
  // Nothing goes into the reply, since the client already knows the ID. An ID that the list
  // refuses shows only in the result.
  return text && id ? request.object->appendStringWithID(text->language, text->text, *id) : E_FAIL;
}

HRESULT CStringListTableServer::insertAtWithID(const Request& request) {
  const auto text = textOf(request);
  const auto position = request.number(kPosition, 0);
  const auto id = packs::get<int32_t>(request.pack, kID);
  return text && position && id ? request.object->insertStringAtWithID(text->language, text->text, *position, *id)
                                : E_FAIL;
}

HRESULT CStringListTableServer::insertBesideWithID(const Request& request) {
  const auto text = textOf(request);
  const auto place = placeOf(request);
  const auto id = packs::get<int32_t>(request.pack, kID);
  return text && place && id ? request.object->insertStringBesideWithID(text->language, text->text, place->neighbourID,
                                                                        place->placement, *id)
                             : E_FAIL;
}

HRESULT CStringListTableServer::setText(const Request& request) {
  const auto text = textOf(request);
  const auto id = packs::get<int32_t>(request.pack, kID);
  // `keepsFilterNames` runs while the old text is still there, and if it fails the text stays as
  // it is. Being last in the condition, it is not run for a malformed request. `naming` runs it
  // again once the new text is stored.
  return text && id && keepsFilterNames() ? request.object->setString(*id, text->language, text->text) : E_FAIL;
}

HRESULT CStringListTableServer::removeAt(const Request& request) {
  const auto position = request.number(kPosition, 0);
  // Has to come before the removal, as the string is gone afterwards. For the same reason the
  // removals are not wrapped in `naming`.
  return position && keepsFilterNames() ? request.object->removeStringAt(*position) : E_FAIL;
}

HRESULT CStringListTableServer::remove(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, kID);
  return id && keepsFilterNames() ? request.object->removeStringByID(*id) : E_FAIL;
}

// ---- Notices

HRESULT CStringListTableServer::stringAdded(int32_t id, int32_t position) {
  // The client's `handleNotice` refuses this notice without a position, so both values must be
  // sent.
  return broadcast(notice::kEntryAdded, packs::record(kID, id, kPosition, position));
}

HRESULT CStringListTableServer::stringChanged(int32_t id) {
  // The ID is enough: the client drops its copy of the list and reads the new text when it next
  // needs it.
  return broadcast(notice::kEntryUpdated, packs::record(kID, id));
}

HRESULT CStringListTableServer::stringRemoved(int32_t id) {
  return broadcast(notice::kEntryDeleted, packs::record(kID, id));
}
