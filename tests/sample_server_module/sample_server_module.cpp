#include "tests/sample_server_module/sample_server_module.h"

#include "base/com/module.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/text/system_string.h"
#include "interfaces/options/options.h"

namespace {

enum class SampleError { kUnwilling = 42 };

template <bool kStarts>
class Watcher final : public ComObject<IServerPlugInModule, ICatalogTransaction, ISampleWatcher> {
 public:
  HRESULT initialize(IDBManagerServer*, IOptions* options) override {
    if (!kStarts) return fail(SampleError::kUnwilling);
    options_ = options;
    return S_OK;
  }
  HRESULT getName(uint8_t, char16_t** name) override { return uStringNew(u"Watcher", name); }

  HRESULT createTableTransaction(ICatalogInfo* catalog, IClientInfo* client, const char16_t*, ITableFields* fields,
                                 ITableTransaction** transaction) override {
    if (!transaction_) return fail(SampleError::kUnwilling);
    table_ = {catalog, client, fields};
    return CInterfacePtr(transaction_).handOut(transaction);
  }
  HRESULT processMessage(ICatalogInfo*, IClientInfo*, const char16_t*, const char16_t*, char16_t** result) override {
    *result = nullptr;
    return S_OK;
  }

  void followWith(ITableTransaction* transaction) override { transaction_ = transaction; }
  WatchedTable lastTable() override { return table_; }
  IOptions* options() override { return options_; }

 private:
  CInterfacePtr<IOptions> options_;
  CInterfacePtr<ITableTransaction> transaction_;
  WatchedTable table_;
};

class Directory final : public ComObject<IServerPlugInModule, IAuthenticator> {
 public:
  HRESULT initialize(IDBManagerServer*, IOptions*) override { return S_OK; }
  HRESULT getName(uint8_t language, char16_t** name) override { return GetName(language, name); }
  HRESULT GetName(uint8_t language, char16_t** name) override {
    return uStringNew(language == kLanguageGerman ? u"Verzeichnis" : u"*** Directory", name);
  }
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
