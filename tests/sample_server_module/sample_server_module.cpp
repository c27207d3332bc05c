#include "tests/sample_server_module/sample_server_module.h"

#include <algorithm>

#include "base/com/module.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/text/system_string.h"
#include "interfaces/options/options.h"
#include "interfaces/users/users_catalog.h"

namespace {

enum class SampleError { kUnwilling = 42 };

template <bool kStarts>
class Watcher final : public ComObject<IServerPlugInModule, IServerPlugInModule2, ICatalogTransaction, ISampleWatcher> {
 public:
  HRESULT initialize(IDBManagerServer*, IOptions* options) override {
    if (!kStarts) return fail(SampleError::kUnwilling);
    options_ = options;
    return S_OK;
  }
  HRESULT getName(uint8_t, char16_t** name) override {
    return hasName_ ? uStringNew(u"Watcher", name) : fail(SampleError::kUnwilling);
  }

  HRESULT createTableTransaction(ICatalogInfo* catalog, IClientInfo* client, const char16_t*, ITableFields* fields,
                                 ITableTransaction** transaction) override {
    if (!transaction_) return fail(SampleError::kUnwilling);
    table_ = {catalog, client, fields};
    return CInterfacePtr(transaction_).handOut(transaction);
  }
  /// Answers the client's name and what it has said; nothing when it has said nothing.
  HRESULT processMessage(ICatalogInfo*, IClientInfo* client, const char16_t* message, const char16_t* parameter,
                         char16_t** result) override {
    *result = nullptr;
    char16_t* name = nullptr;
    if (!*message) return S_OK;
    if (FAILED(client->getUserName(&name))) return E_FAIL;
    return uStringNew(std::u16string(UStringPtr(name).get()) + u": " + message + u" " + parameter, result);
  }

  HRESULT hasPendingWork(bool* pending) override {
    *pending = false;
    return S_OK;
  }
  /// Answers the bytes in reverse.
  HRESULT processData(IClientInfo*, const void* data, int32_t size, void** result, int32_t* resultSize) override {
    const auto* const bytes = static_cast<const uint8_t*>(data);
    auto* const reversed = size > 0 ? new uint8_t[size] : nullptr;
    std::reverse_copy(bytes, bytes + size, reversed);
    *result = reversed;
    *resultSize = size;
    return S_OK;
  }
  HRESULT freeData(void* data, int32_t) override {
    delete[] static_cast<uint8_t*>(data);
    return S_OK;
  }

  void followWith(ITableTransaction* transaction) override { transaction_ = transaction; }
  WatchedTable lastTable() override { return table_; }
  IOptions* options() override { return options_; }
  void forgetName() override { hasName_ = false; }

 private:
  CInterfacePtr<IOptions> options_;
  bool hasName_ = true;
  CInterfacePtr<ITableTransaction> transaction_;
  WatchedTable table_;
};

/// Dora, whose password is "pw" and who is in the group "Editors".
class Dora final : public ComObject<IUserFields> {
 public:
  HRESULT GetValue(const GUID& field, char16_t** value) override {
    using namespace user_field_uid;
    const std::pair<GUID, const char16_t*> values[] = {
        {kLoginName, u"dora"}, {kUserID, u"17"}, {kNameParts[0], u"Dora"}, {kSampleFloor, u"3"}};
    const auto found = std::ranges::find(values, field, [](const auto& entry) { return entry.first; });
    return uStringNew(found == std::end(values) ? u"" : found->second, value);
  }
  HRESULT GetGroupCount(int32_t* count) override {
    *count = 2;
    return S_OK;
  }
  HRESULT GetGroupName(int32_t index, char16_t** name) override {
    return uStringNew(index == 0 ? u"Editors" : u"viewers", name);
  }
};

class Directory final
    : public ComObject<IServerPlugInModule, IAuthenticator, IAuthenticator2, IUserFieldDefs, ISampleDirectory> {
 public:
  HRESULT initialize(IDBManagerServer*, IOptions*) override { return S_OK; }
  HRESULT getName(uint8_t language, char16_t** name) override { return GetName(language, name); }
  HRESULT GetName(uint8_t language, char16_t** name) override {
    return uStringNew(language == kLanguageGerman ? u"Verzeichnis" : u"*** Directory", name);
  }

  HRESULT GetFieldDefinitions(IUserFieldDefs** definitions) override {
    AddRef();
    *definitions = this;
    return S_OK;
  }
  HRESULT CheckPassword(const char16_t* loginName, const char16_t* password) override {
    if (whileChecking_) whileChecking_();
    return toResult(isDora(loginName) && std::u16string_view(password) == u"pw");
  }
  HRESULT GetUserFields(const char16_t* loginName, IUserFields** user) override {
    return isDora(loginName) ? makeObject<Dora>().handOut(user) : E_FAIL;
  }

  HRESULT FindUsers(const char16_t* text, IUserFields** users, int32_t capacity, bool* more) override {
    *more = false;
    const bool matches = std::u16string_view(u"Dora").find(text) != std::u16string_view::npos;
    return matches && capacity > 0 ? makeObject<Dora>().handOut(users) : S_OK;
  }
  HRESULT GetUser(const char16_t* userID, IUserFields** user) override {
    return std::u16string_view(userID) == u"17" ? makeObject<Dora>().handOut(user) : E_FAIL;
  }

  HRESULT GetCount(int32_t* count) override {
    *count = 1;
    return S_OK;
  }
  HRESULT GetFieldID(int32_t, GUID* field) override {
    *field = kSampleFloor;
    return S_OK;
  }
  HRESULT GetFieldType(const GUID&, int32_t* type) override {
    *type = 2;
    return S_OK;
  }
  HRESULT GetFieldName(const GUID&, uint8_t, char16_t** name) override { return uStringNew(u"Floor", name); }

  void whileChecking(std::function<void()> step) override { whileChecking_ = std::move(step); }

 private:
  static bool isDora(std::u16string_view loginName) { return loginName == u"dora"; }

  std::function<void()> whileChecking_;
};

constexpr ComponentClass kClasses[] = {
    componentClass<Watcher<true>>("{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F601}"_guid, "Orvid.Sample.First.1",
                                  "First Watcher", CATID_ServerModule),
    componentClass<Watcher<false>>("{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F602}"_guid, "Orvid.Sample.Broken.1",
                                   "Broken Watcher", CATID_ServerModule),
    componentClass<Watcher<true>>("{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F603}"_guid, "Orvid.Sample.Second.1",
                                  "Second Watcher", CATID_ServerModule),
    componentClass<Directory>(CLSID_SampleDirectory, "Orvid.Sample.Directory.1", "Directory", CATID_ServerModule),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)
