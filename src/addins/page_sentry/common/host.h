// The page-layout program as its add-in modules see it: objects that answer interfaces by number.
//
// The program owns its objects. What it answers lasts until the module returns to it. All calls come on its main
// thread.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <utility>

namespace page_host {

struct IObject {
  /// Null for an interface that the object lacks.
  virtual void* QueryInterface(int32_t id) = 0;
};

template <class I>
I* query(IObject* object) {
  return object ? static_cast<I*>(object->QueryInterface(I::kID)) : nullptr;
}

struct IDataBase {
  /// The object with that number; null when there is none.
  virtual IObject* Instantiate(int32_t uid) = 0;
  virtual std::u16string GetFilePath() = 0;
  virtual std::pair<int32_t, int32_t> GetVersion() = 0;
  virtual int32_t GetCode() = 0;
};

struct UIDRef {
  IDataBase* database = nullptr;
  int32_t uid = 0;

  IObject* instantiate() const { return database ? database->Instantiate(uid) : nullptr; }
};

// ---- What a document and its parts answer
struct IDocument {
  static constexpr int32_t kID = 3586;
};
struct ILinkList {
  static constexpr int32_t kID = 35848;
  virtual int32_t GetCount() = 0;
  virtual UIDRef GetLink(int32_t index) = 0;
};
struct ILinkData {
  static constexpr int32_t kID = 35841;
  virtual std::u16string GetName() = 0;
  virtual std::u16string GetFullPath() = 0;
};
struct IUsedFontList {
  static constexpr int32_t kID = 15874;
  virtual int32_t GetCount() = 0;
  virtual int32_t GetFamily(int32_t index) = 0;
  virtual int32_t GetStyleCount(int32_t index) = 0;
  virtual std::u16string GetStyleName(int32_t index, int32_t style) = 0;
};
struct IFontFamily {
  static constexpr int32_t kID = 15875;
  virtual std::u16string GetName() = 0;
};
struct IStoryList {
  static constexpr int32_t kID = 568;
  virtual int32_t GetCount() = 0;
  virtual UIDRef GetStory(int32_t index) = 0;
};
struct ITextModel {
  static constexpr int32_t kID = 514;
  virtual int32_t GetRangeCount() = 0;
  /// Where the range starts, and its length.
  virtual std::pair<int32_t, int32_t> GetRange(int32_t index) = 0;
  /// Older versions of the program answer half of a surrogate pair at a time.
  virtual char32_t GetCharacter(int32_t position) = 0;
};
struct ISpreadList {
  static constexpr int32_t kID = 1281;
  virtual int32_t GetSpread(int32_t index) = 0;
};
struct IPageList {
  static constexpr int32_t kID = 1324;
  virtual int32_t GetCount() = 0;
  virtual int32_t GetPage(int32_t index) = 0;
};
struct PMRect {
  double left = 0;
  double top = 0;
  double right = 0;
  double bottom = 0;
};
struct IGeometry {
  static constexpr int32_t kID = 5832;
  virtual PMRect GetBoundingBox() = 0;
};
struct ILayerList {
  static constexpr int32_t kID = 769;
  virtual int32_t GetCount() = 0;
};

/// What the program writes into.
struct IXferBytes {
  /// These two answer how many bytes were taken.
  virtual uint32_t Read(void* buffer, uint32_t count) = 0;
  virtual uint32_t Write(const void* buffer, uint32_t count) = 0;
  virtual uint32_t Seek(int32_t offset, int32_t mode) = 0;
  virtual void Flush() = 0;
  virtual int32_t GetStreamState() = 0;
  virtual void SetEndOfStream() = 0;
};
struct IMetaData {
  static constexpr int32_t kID = 75266;
  /// 1 on success.
  virtual int32_t WriteXMP(IXferBytes* stream) = 0;
};
struct ISnapshot {
  /// 0 when there is a picture.
  virtual int32_t GetStatus() = 0;
  /// 0 on success.
  virtual int32_t ExportImageToJPEG(IXferBytes* stream, int32_t encoding, int32_t quality) = 0;
};

// ---- Signals and observers
struct IFilePath {
  static constexpr int32_t kID = 3587;
  virtual std::u16string GetPath() = 0;
};
/// The same under the numbers of each signal.
struct IDocumentSignalData {
  virtual UIDRef GetDocument() = 0;
};
struct ISignalManager : IObject {
  virtual int32_t GetServiceID() = 0;
};
struct IServiceProvider {
  static constexpr int32_t kID = 0x124;
  virtual const char* GetName() = 0;
  virtual std::span<const int32_t> GetServiceIDs() = 0;
};
struct IResponder {
  static constexpr int32_t kID = 0x169;
  virtual void Respond(ISignalManager* signal) = 0;
};
struct IObserver {
  static constexpr int32_t kID = 0x11A;
  virtual void Attach() = 0;
  virtual void Detach() = 0;
  virtual void Update(int32_t change, int32_t protocol, IObject* changedBy) = 0;
};
struct ISubject {
  static constexpr int32_t kID = 281;
  virtual void AttachObserver(IObserver* observer, int32_t protocol, int32_t interface) = 0;
  virtual void DetachObserver(IObserver* observer, int32_t protocol, int32_t interface) = 0;
};
struct IUIDHolder {
  static constexpr int32_t kID = 0x1004;
  virtual void SetUIDRef(const UIDRef& reference) = 0;
  virtual UIDRef GetUIDRef() = 0;
};

// ---- The program itself
struct IPathConverter {
  static constexpr int32_t kClassID = 35851;
  static constexpr int32_t kID = 35853;
  /// 0 with the converted path, or the number of a failure.
  virtual int32_t Convert(const std::u16string& path, std::u16string* converted) = 0;
};
struct IHost {
  /// Null for an unknown class.
  virtual IObject* CreateObject(int32_t classID) = 0;
  /// The arguments are those of the program's own constructor, in its order.
  virtual ISnapshot* NewSnapshot(const UIDRef& item, std::span<const double> arguments) = 0;
  virtual void ErrorAlert(const char* message) = 0;
};

// ---- What a module offers
/// Makes the part of an object that answers one interface. `boss` is the whole object, which outlives it.
struct Implementation {
  int32_t id;
  void* (*create)(IObject* boss);
  void (*destroy)(void* implementation);
};
struct InterfaceOfClass {
  int32_t interface;
  int32_t implementation;  ///< One of the module's, or of the program's own.
};
struct BossClass {
  int32_t id;
  std::span<const InterfaceOfClass> interfaces;
};
/// Answered by the function `GetPlugIn`, which every module exports.
struct IPlugIn {
  virtual int32_t GetPlugInID() = 0;
  virtual std::span<const BossClass> GetClasses() = 0;
  virtual std::span<const Implementation> GetImplementations() = 0;
  /// Before anything is made. The host outlives the module's objects.
  virtual void Load(IHost* host) = 0;
};
using GetPlugInFunction = IPlugIn*();

}  // namespace page_host
