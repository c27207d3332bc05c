// The modules for InDesign in a program of ours that answers as InDesign does, and their notes in a catalog.
#include <dlfcn.h>

#include "addins/page_sentry/common/host.h"
#include "base/pack/pack.h"
#include "model/fields/plug_in_fields.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace page_host;

/// An object of the program that answers any number of interfaces.
struct HostObject : IObject {
  // The answers by interface number. The pointers are not owned here.
  std::map<int32_t, void*> parts;

  // Looks before it indexes, as operator[] would add an empty entry for every number asked for.
  void* QueryInterface(int32_t id) override { return parts.contains(id) ? parts[id] : nullptr; }
  // Registers one object under the number of each interface named. The cast comes before the
  // pointer turns into void*, because with several base classes each interface lies at its own
  // address, and a plain pointer to the object would be the wrong one for most of them.
  template <class... I, class Part>
  void answer(Part* part) {
    ((parts[I::kID] = static_cast<I*>(part)), ...);
  }
};

struct Link final : HostObject, ILinkData {
  explicit Link(CXString target) : path(std::move(target)) { answer<ILinkData>(this); }
  std::u16string GetName() override { return u"Link"; }
  std::u16string GetFullPath() override { return std::u16string(path.view()); }
  const CXString path;
};

struct Page final : HostObject, IGeometry {
  explicit Page(PMRect area) : box(area) { answer<IGeometry>(this); }
  PMRect GetBoundingBox() override { return box; }
  const PMRect box;
};

/// Two links, and one each of everything that has no list of its own.
struct Document final : HostObject,
                        IDataBase,
                        IDocument,
                        IUsedFontList,
                        IFontFamily,
                        IStoryList,
                        ITextModel,
                        ISpreadList,
                        ILayerList,
                        IMetaData,
                        ISubject {
  // The numbers by which the document hands out its objects: 1 is the document itself, 10 and 11
  // are its pages, 20 and 21 its links.
  static constexpr int32_t kSelf = 1;
  static constexpr int32_t kFirstPage = 10;
  static constexpr int32_t kFirstLink = 20;

  // Links and pages have lists of their own because they count two, while the one GetCount() of
  // the document answers 1 for all the lists that it serves itself.
  struct Links final : ILinkList {
    explicit Links(Document& owner) : document(owner) {}
    int32_t GetCount() override { return 2; }
    UIDRef GetLink(int32_t index) override { return {&document, kFirstLink + index}; }
    Document& document;
  };
  struct Pages final : IPageList {
    int32_t GetCount() override { return 2; }
    int32_t GetPage(int32_t index) override { return kFirstPage + index; }
  };

  // The two targets differ in what lies beside them: the test gives the first file a tag file with
  // catalog records, and the second none.
  Document(CXString file, const CXString& described, const CXString& unknown)
      : path(std::move(file)), links{Link(described), Link(unknown)} {
    answer<IDocument, IUsedFontList, IFontFamily, IStoryList, ITextModel, ISpreadList, ILayerList, IMetaData, ISubject>(
        this);
    answer<ILinkList>(&linkList);
    answer<IPageList>(&pageList);
  }

  // Turns a number back into an object, so 21 gives links[1] and 11 gives pages[1]. There is no
  // check of the range: the number has to be one that this document has handed out.
  IObject* Instantiate(int32_t uid) override {
    if (uid == kSelf) return this;
    return uid >= kFirstLink ? static_cast<IObject*>(&links[uid - kFirstLink]) : &pages[uid - kFirstPage];
  }
  std::u16string GetFilePath() override { return std::u16string(path.view()); }
  // Shows up in the catalog as "Adobe InDesign 3.1".
  std::pair<int32_t, int32_t> GetVersion() override { return {3, 1}; }
  int32_t GetCode() override { return 2; }

  int32_t GetCount() override { return 1; }
  // Families and stories lead back to the document, which plays those parts as well.
  int32_t GetFamily(int32_t) override { return kSelf; }
  int32_t GetStyleCount(int32_t) override { return 1; }
  std::u16string GetStyleName(int32_t, int32_t) override { return u"Bold"; }
  std::u16string GetName() override { return u"Garamond"; }
  UIDRef GetStory(int32_t) override { return {this, kSelf}; }
  int32_t GetRangeCount() override { return 2; }
  // Start and length: positions 0 to 7 are "Sails ", the boat and a line break, and 8 to 11 are
  // spaces and a tab.
  std::pair<int32_t, int32_t> GetRange(int32_t index) override {
    return index == 0 ? std::pair(0, 8) : std::pair(8, 4);  // The second one is blank.
  }
  // A UTF-32 literal, so the boat takes one position. In UTF-16 it would take two, and the second
  // range would begin one place too early.
  char32_t GetCharacter(int32_t position) override { return U"Sails \U0001F6A4\n \t  "[position]; }
  int32_t GetSpread(int32_t) override { return kFirstPage; }
  // Nonzero stands for success here, unlike in ExportImageToJPEG(), where it stands for failure.
  int32_t WriteXMP(IXferBytes* stream) override { return stream->Write("<x/>", 4) == 4; }
  void AttachObserver(IObserver* added, int32_t, int32_t) override { observer = added; }
  // Holds a single observer and forgets it whichever one is named.
  void DetachObserver(IObserver*, int32_t, int32_t) override { observer = nullptr; }

  const CXString path;
  std::array<Link, 2> links;
  // The first page is the wider one and the second the taller, so the size in the notes can't come
  // from one page alone.
  std::array<Page, 2> pages{Page({0, 0, 612, 792}), Page({10, 0, 605.3, 841.9})};
  Links linkList{*this};
  Pages pageList;
  IObserver* observer = nullptr;
};

// Signal and signal data in one object. It lives only for the length of one Respond() call.
struct Signal final : ISignalManager, IDocumentSignalData {
  Signal(int32_t number, Document& subject) : service(number), document(subject) {}
  void* QueryInterface(int32_t id) override {
    // Maps the number of a signal to the interface under which its data is asked for; several
    // signals share 3614. An unlisted number would throw, so a signal that send() is to deliver
    // needs an entry here.
    const std::map<int32_t, int32_t> dataOf = {{3585, 3607}, {3586, 3608}, {3601, 3614}, {3603, 3614}, {3604, 3614}};
    return dataOf.at(service) == id ? static_cast<IDocumentSignalData*>(this) : nullptr;
  }
  int32_t GetServiceID() override { return service; }
  UIDRef GetDocument() override { return {&document, Document::kSelf}; }
  const int32_t service;
  Document& document;
};

// Plays the host application: it loads a module, builds the module's objects from the tables that
// the module publishes, and passes it the signals of a save. It also serves as the path converter
// and the snapshot that the module may ask for.
class Program final : public IHost, public IPathConverter, public ISnapshot {
 public:
  // RTLD_LOCAL keeps the symbols of one module out of reach of the others. If loading fails, the
  // constructor throws and the destructor doesn't run, so there is no handle to close.
  explicit Program(const std::string& module) : module_(dlopen(module.c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!module_) throw std::runtime_error(dlerror());
    // Has to be ready before Load(), which gives the module its first chance to ask the program
    // for objects.
    converter_.answer<IPathConverter>(this);
    plugIn_ = reinterpret_cast<GetPlugInFunction*>(dlsym(module_, "GetPlugIn"))();
    plugIn_->Load(this);
    // Creates one object of each class and remembers those that answer as responders. bosses_ owns
    // them, which keeps the pointers good until the destructor runs.
    for (const BossClass& each : plugIn_->GetClasses()) {
      if (auto* responder = query<IResponder>(CreateObject(each.id))) responders_[each.id] = responder;
    }
  }
  ~Program() {
    // The objects are destroyed by functions inside the module, so they must go before it is
    // unloaded. Left to the member's own destructor, this would happen after dlclose().
    bosses_.clear();
    dlclose(module_);
  }

  /// As the program does it: through the responders to the signal, or else through the document's observer.
  void save(Document& document) {
    constexpr int32_t kNewDocument = 3585;
    constexpr int32_t kSaved = 3601;
    constexpr int32_t kSavedChange = 3591;
    // A responder to the save itself ends the matter here; the rest is for a module that watches
    // the document instead.
    if (send(kSaved, document)) return;
    // Announces the document only while nobody watches it, so a second save doesn't attach the
    // observer again. The module has to have attached one by the time of the next line.
    if (!document.observer) send(kNewDocument, document);
    document.observer->Update(kSavedChange, IDocument::kID, nullptr);
  }

  // Each call makes a new object that lives as long as the program, except for the converter,
  // which is shared. An unknown class gives an object that answers nothing, not null. The objects
  // are held by pointer so that their addresses stay put as the list grows.
  IObject* CreateObject(int32_t id) override {
    if (id == IPathConverter::kClassID) return &converter_;
    auto boss = std::make_unique<Boss>();
    for (const BossClass& each : plugIn_->GetClasses()) {
      if (each.id != id) continue;
      for (const auto& [interface, implementation] : each.interfaces) fill(*boss, interface, implementation);
    }
    return bosses_.emplace_back(std::move(boss)).get();
  }
  // Notes how many arguments came, by which the test tells the modules apart, and hands out the
  // program itself as the snapshot.
  ISnapshot* NewSnapshot(const UIDRef&, std::span<const double> arguments) override {
    snapshotArguments = arguments.size();
    return this;
  }
  // Any alert from a module fails the test.
  void ErrorAlert(const char*) override { ADD_FAILURE(); }

  int32_t GetStatus() override { return 0; }
  // Writes a real JPEG picture. The result is an error code: 0 if something was written, 1 if not.
  int32_t ExportImageToJPEG(IXferBytes* stream, int32_t, int32_t) override {
    const auto picture = makePicture("-size 40x60 xc:red", "jpg");
    return stream->Write(picture.data(), static_cast<uint32_t>(picture.size())) == 0;
  }
  // Paths are the same on both sides, so the conversion is a plain copy that reports success.
  int32_t Convert(const std::u16string& path, std::u16string* converted) override {
    *converted = path;
    return 0;
  }

  // Stays 0 if the module never asks for a snapshot, which is what the test expects of the first
  // module.
  size_t snapshotArguments = 0;

 private:
  // An object put together from parts that the module has made. Only the module knows their types,
  // so each is kept with the function that destroys it.
  struct Boss final : HostObject, IUIDHolder {
    ~Boss() {
      for (const auto& [destroy, part] : made) destroy(part);
    }
    void SetUIDRef(const UIDRef& reference) override { document = reference; }
    UIDRef GetUIDRef() override { return document; }
    UIDRef document;
    std::vector<std::pair<void (*)(void*), void*>> made;
  };

  // Gives the object one interface. The program's own holder is entered first, so an
  // implementation from the module would take its place; if neither fits, the interface stays
  // unanswered.
  void fill(Boss& boss, int32_t interface, int32_t id) const {
    if (interface == IUIDHolder::kID) boss.answer<IUIDHolder>(&boss);
    for (const Implementation& each : plugIn_->GetImplementations()) {
      if (each.id != id) continue;
      // The part receives its object as owner and can ask it for its other parts, but while being
      // created it finds only those that were filled in earlier.
      boss.parts[interface] = each.create(&boss);
      boss.made.emplace_back(each.destroy, boss.parts[interface]);
    }
  }

  /// Whether a responder of the module serves that signal.
  bool send(int32_t service, Document& document) {
    constexpr int32_t kNewDocumentBoss = 0x54900;  // Its provider is the program's own.
    for (const auto& [id, responder] : responders_) {
      auto* provider = query<IServiceProvider>(CreateObject(id));
      // A responder without a provider of its own counts only if it is the one for new documents,
      // and only for signal 3585.
      const bool isServed = provider ? std::ranges::count(provider->GetServiceIDs(), service) > 0
                                     : id == kNewDocumentBoss && service == 3585;
      if (!isServed) continue;
      Signal signal(service, document);
      responder->Respond(&signal);
      return true;
    }
    return false;
  }

  void* const module_;
  IPlugIn* plugIn_ = nullptr;
  HostObject converter_;
  std::vector<std::unique_ptr<Boss>> bosses_;
  // Points into objects that bosses_ owns.
  std::map<int32_t, IResponder*> responders_;
};

class PageSentry : public CatalogingTest {
 protected:
  static Pack readTags(const std::string& bytes) { return Pack::fromBytes(bytesOf(bytes)); }

  // The swap changes the pack itself, const or not, and the bytes are read afterwards. Pass only a
  // pack that isn't needed in its earlier form.
  static std::string stored(const Pack& pack) {
    EXPECT_TRUE(upkSwap(pack.get(), false));
    return {pack.bytes().begin(), pack.bytes().end()};
  }

  /// As the bridge for tag files keeps it: one catalog with two records.
  static Pack catalogEntries() {
    Pack records = Pack::record();
    records.putPack(11, Pack::record());
    records.putPack(12, Pack::record());
    Pack entry = Pack::record();
    entry.putBytes("CRef"_fcc, bytesOf(std::string_view("catalog")));
    entry.putPack("CRec"_fcc, records);
    Pack entries = Pack::list();
    entries.appendPack(entry);
    return entries;
  }
};

TEST_F(PageSentry, NotesWhatADocumentHoldsForTheCatalog) {
  addPlugInFields(catalog());
  Pack photoTags = Pack::record();
  photoTags.putPack("CMet"_fcc, catalogEntries());
  files_.write("photo.jpg.tag", stored(photoTags));
  // For each module: its name, the number of snapshot arguments it passes, and whether it also
  // notes the text, the pictures and the XMP.
  const std::tuple<const char*, size_t, bool> modules[] = {
      {"PictaraPageSentry", 0, false}, {"PictaraPageSentry 2", 9, true}, {"PictaraPageSentry CS", 12, true}};
  for (const auto& [name, arguments, isFull] : modules) {
    SCOPED_TRACE(name);
    // A folder for each module keeps its tag file apart from those of the others.
    const std::string file = std::string(name) + "/Boats.indd";
    // Beyond its opening bytes the file holds only zeros, so the fonts and the version found in
    // the record at the end must have come through the tag file.
    files_.write(file,
                 std::string("\x06\x06\xED\xF5", 4) + std::string(12, '\0') + "DOCUMENT" + std::string(200, '\0'));
    Program program(std::string(ADDINS_FOLDER "/") + name + ".so");
    Document document(files_ / file, files_ / "photo.jpg", files_ / "unknown.jpg");
    program.save(document);
    EXPECT_EQ(program.snapshotArguments, arguments);

    const Pack tags = readTags(files_.read(file + ".tag"));
    // A view into tags, which therefore has to outlive every use of it, down to the last
    // comparison.
    const PackView notes = tags.view()["Indd"_fcc];
    EXPECT_TRUE(tags.view()["CMet"_fcc].isList());
    EXPECT_EQ(notes["PLNK"_fcc].count(), 2);
    // Both links are listed above, but only photo.jpg has a tag file that names catalog records.
    ASSERT_EQ(notes["RLNK"_fcc].count(), 1);
    std::vector<int32_t> records;
    for (const PackItem& each : notes["RLNK"_fcc].begin()->value["Refs"_fcc]) {
      // An entry without a number shows up as 0 and fails the comparison, instead of being passed
      // over.
      records.push_back(each.value.getLong("RcID"_fcc).value_or(0));
    }
    EXPECT_EQ(records, (std::vector<int32_t>{11, 12}));
    // The width is from the first page, 612 noted as 613, and the height from the second, 841.9
    // noted as 842.
    EXPECT_EQ(notes.getLong("Wid "_fcc), 613);
    EXPECT_EQ(notes.getLong("Hei "_fcc), 842);
    EXPECT_EQ(notes.getLong("Ord "_fcc), 2);
    // The line break at the end of the first range is gone, and the blank second range adds
    // nothing.
    EXPECT_EQ(notes.getString("DTxt"_fcc), isFull ? std::optional<std::u16string>(u"Sails \U0001F6A4") : std::nullopt);
    for (const FourCC key : {"SJPG"_fcc, "JPGP"_fcc, "XAPD"_fcc}) EXPECT_EQ(notes.has(key), isFull);

    const auto reports = run(file);
    ASSERT_EQ(reports.size(), 1u);
    const auto tag = record(reports[0].recordID);
    // Family and style name, joined by a space.
    EXPECT_EQ(text(tag, record_field_uid::kFonts), u"Garamond Bold");
    EXPECT_EQ(text(tag, record_field_uid::kSoftware), u"Adobe InDesign 3.1");

    // What the catalog has noted meanwhile survives the next save.
    Pack described = Pack::record();
    // Stands in for the catalog: the same notes, but with entries where the module had left its
    // own list.
    described.putPack("CMet"_fcc, catalogEntries());
    described.putPack("Indd"_fcc, notes);
    files_.write(file + ".tag", stored(described));
    program.save(document);
    const Pack again = readTags(files_.read(file + ".tag"));
    EXPECT_TRUE(std::ranges::equal(again.view()["CMet"_fcc].bytes(), catalogEntries().bytes()));
    // The document hasn't changed between the saves, so its notes have to come out the same byte
    // for byte, picture included.
    EXPECT_TRUE(std::ranges::equal(again.view()["Indd"_fcc].bytes(), notes.bytes()));
  }
}

}  // namespace
