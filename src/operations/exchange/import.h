// Reads exported records or categories into a catalog. One object reads one stream, on one thread. A faulty line
// ends the import and brings in nothing; the lines before it stay. A cancel is a success. Values that do not suit their
// fields are left out, which the import reports as an error when it has read everything else.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

class CCataloger;
class CPermissions;
class ImportSource;
class ImportedNotes;
class ImportedRelations;
struct CAppEnv;
struct IAssetInformation;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct ICategories;
struct IDataStream;

enum class t_VersionOfExportFormat : int32_t { kV6 = 0, kV5 = 1, kV4 = 2, kOldest = 3, kUnknown = 4 };

class CImport {
 public:
  CImport();
  ~CImport();

  /// Reads the header. New records join `collection`, which may be null.
  bool initialize(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetTagCollection* collection,
                  IDataStream* stream, LayoutKind kind, bool silent);
  t_VersionOfExportFormat getVersionOfExportFormat() const;

  /// An empty name stands for the only template that the user may use, if there is just one.
  bool usePermissions(const CXString& templateName);
  bool usePermissions(const CPermissions& permissions);

  /// Outputs may be null.
  bool ImportAssetTags(std::vector<int32_t>* newRecords);
  /// Whether that left lines unread, after a failure or a cancel.
  bool hasStoppedEarly() const { return stoppedEarly_; }
  /// With `merge`, a category that its parent has already is used again. Without it, `firstCategory` is the copy of the
  /// first one, also when the call fails as some values were left out, and -1 when there is none.
  bool ImportCategories(bool merge, int32_t* firstCategory, std::vector<int32_t>* categories);

  /// Sets the field of a record, of a category, or of both. An empty text sets nothing.
  static bool setFieldValueFromString(ICatalog* catalog, IAssetInformation* record, ICategories* categories,
                                      int32_t category, const GUID& field, BaseType type, const CXString& text);

 private:
  bool importLines(std::vector<int32_t>* newRecords);
  bool importAssetTag(int32_t* id);
  bool fillRecord(IAssetTag* record, const std::vector<CXString>& tokens);
  /// Answers whether there are any.
  bool noteRelations(int32_t id, const std::vector<CXString>& tokens);
  bool storeRelations();

  std::unique_ptr<ImportSource> source_;
  std::unique_ptr<ImportedRelations> relations_;
  std::unique_ptr<ImportedNotes> notes_;
  std::unique_ptr<CCataloger> cataloger_;  ///< Null where there are no other records.
  std::vector<int32_t> movedContainers_;
  CInterfacePtr<IAssetTagCollection> collection_;
  CInterfacePtr<IPack> permissions_;
  bool stoppedEarly_ = false;
};
