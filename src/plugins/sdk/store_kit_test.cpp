// A small store and a small converter on the kit's bases.
#include "base/values/stream_access.h"
#include "plugins/sdk/mac/apple_double.h"
#include "plugins/sdk/module/option_table.h"
#include "plugins/sdk/processor/converter_module.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/asset_list.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/sdk/store/store_module.h"
#include "tests/support/filter_rig.h"
#include "tests/support/printers.h"
#include "tests/support/results.h"

namespace {

using testing::ElementsAre;

constexpr CLSID kByteStore = "3C1B6E0A-94B4-4F0E-8A53-6C5E1B7D2F11"_guid;
constexpr FourCC kIndexKey = "Indx"_fcc;

/// Each byte of a file is an asset.
class ByteAsset final : public CMemberAsset {
 public:
  // The index serves twice: as text it is the key by which newReference finds the byte again, and
  // with u".byte" it is the name. Index 1 gives the key "1" and the name "1.byte".
  ByteAsset(IAssetAccess* file, int32_t index)
      : CMemberAsset(kByteStore, file, CXString(index), {.name = CXString(index) + u".byte", .modified = 7}),
        index_(index) {}

 private:
  // Opens the container anew for each call and narrows it to the one byte at index_.
  CInterfacePtr<IDataStream> openData() override {
    CInterfacePtr<IDataStream> file;
    containerAsset()->OpenDataStream(StreamMode::kRead, file.out());
    return newSubStream(file, index_, 1);
  }

  const int32_t index_;
};

class ByteReference final : public CPackReference {
 public:
  using CPackReference::CPackReference;

  // Reads the index without a test, so the state must hold kIndexKey by now. newReference puts it
  // there for a live asset, and isReference demands it of a record.
  HRESULT Resolve(uint32_t, IAssetAccess* container, IAssetAccess** asset) override {
    return makeObject<ByteAsset>(container, *state().getLong(kIndexKey)).handOut(asset);
  }

 private:
  bool isReference(PackView record) const override { return record.getLong(kIndexKey).has_value(); }
  std::optional<CXString> location() const override { return CXString(*state().getLong(kIndexKey)); }
};

class ByteStore final : public CContainerStoreModule {
 public:
  // Takes the size once, when the parser is made: one asset for each byte, with indices from 0 to
  // size - 1.
  HRESULT GetAssetParserOfAsset(IAssetAccess* file, IAssetParser** parser) override {
    CInterfacePtr<IDataStream> data;
    uint64_t size = 0;
    if (FAILED(file->OpenDataStream(StreamMode::kRead, data.out())) || FAILED(data->getSize(&size))) return E_FAIL;
    // The lambda keeps its own counted pointer to the file, because the parser that is handed out
    // outlives this call.
    const auto make = [file = CInterfacePtr(file)](int32_t index) { return makeObject<ByteAsset>(file, index); };
    return makeObject<CAssetListParser>(AssetList{static_cast<int32_t>(size), make}).handOut(parser);
  }

 private:
  // Without an asset it makes a reference with no index yet, for NewAssetRef to load. For an asset
  // that yields no key under kByteStore it answers null, which CreateAssetRefInAsset turns into
  // E_NOTIMPL.
  CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) override {
    if (!asset) return makeObject<ByteReference>(kByteStore);
    const auto key = memberKeyOf(asset, kByteStore);
    Pack state = Pack::record();
    // The key is tested before it is parsed; std::stoi undoes the CXString(index) of ByteAsset's
    // constructor.
    if (!key || !state.putLong(kIndexKey, std::stoi(key->toUtf8()))) return nullptr;
    return makeObject<ByteReference>(kByteStore, std::move(state));
  }
};

bool areSame(IAssetAccess* a, IAssetAccess* b) {
  bool same = false;
  EXPECT_OK(a->IsSameAsset(b, &same));
  return same;
}

// Goes the whole way round: list the file, refer to its second byte, save, load, and resolve in
// the container that CreateAssetRefInAsset gave.
TEST(ContainerStore, FindsAMemberAgainThroughItsSavedReference) {
  const auto store = makeObject<ByteStore>();
  const auto file = memoryAsset(u"file", bytesOf(std::string_view("xy")));
  CInterfacePtr<IAssetParser> parser;
  ASSERT_OK(store->GetAssetParserOfAsset(file, parser.out()));
  GUID type;
  CInterfacePtr<IAssetAccess> first, second, none;
  ASSERT_OK(parser->Next(first.out(), &type));
  ASSERT_OK(parser->Next(second.out(), &type));
  // Two bytes make two assets. The end is asked for twice because it has to stay the end.
  EXPECT_EQ(parser->Next(none.out(), &type), S_FALSE);
  EXPECT_EQ(parser->Next(none.out(), &type), S_FALSE);

  CInterfacePtr<IAssetRef> made, loaded;
  CInterfacePtr<IAssetAccess> container, found;
  ASSERT_OK(store->CreateAssetRefInAsset(second, made.out(), container.out()));
  const auto saved = newMemoryStream();
  ASSERT_OK(made->SaveToPack(saved));
  ASSERT_OK(store->NewAssetRef(saved, loaded.out()));
  ASSERT_OK(loaded->Resolve(0, container, found.out()));
  EXPECT_TRUE(areSame(found, second));
  EXPECT_FALSE(areSame(found, first));
  // This asset has the same index, 1, but lies in another file, so the key alone must not make two
  // assets equal.
  EXPECT_FALSE(areSame(found, makeObject<ByteAsset>(memoryAsset(u"other", {}), 1)));
  EXPECT_FALSE(areSame(found, file));

  CInterfacePtr<IDataStream> data;
  ASSERT_OK(found->OpenDataStream(StreamMode::kRead, data.out()));
  EXPECT_THAT(*streams::readAll(data), ElementsAre('y'));
  // Members can be read but not written, even through a reference that was resolved.
  EXPECT_EQ(found->OpenDataStream(StreamMode::kWrite, data.out()), E_FAIL);
  CXString extension;
  EXPECT_OK(found->GetExtension(&extension));
  EXPECT_EQ(extension, u"byte");
}

TEST(ContainerStore, RefusesForeignAssetsAndReferences) {
  const auto store = makeObject<ByteStore>();
  CInterfacePtr<IAssetRef> reference;
  CInterfacePtr<IAssetAccess> container;
  EXPECT_EQ(store->CreateAssetRefInAsset(memoryAsset(u"file", {}), reference.out(), container.out()), E_NOTIMPL);
  const auto foreign = newMemoryStream();
  Pack pack = Pack::record();
  // The stream holds a well-formed record, so it is the lack of kIndexKey that has to make loading
  // fail.
  pack.putLong("Else"_fcc, 1);
  ASSERT_TRUE(WritePackToStream(foreign, pack));
  EXPECT_EQ(store->NewAssetRef(foreign, reference.out()), E_FAIL);
  EXPECT_FALSE(reference);
}

TEST(AssetNames, MakeCategoryPathsAndNumbers) {
  // A colon parts the levels of a path, so one within a name is doubled.
  EXPECT_EQ(categoryPath(std::vector<CXString>{u"Archives", u"a:b.zip"}), u"Archives:a::b.zip");
  EXPECT_EQ(AssetStoreHashName(u""), 1);
  // The hash starts at 1, and each byte takes it to hash * 52 + byte. For "AB" that is (52 + 65) *
  // 52 + 66 = 6150, and an empty name leaves the 1.
  EXPECT_EQ(AssetStoreHashName(u"AB"), 6150);
  // In UTF-8 this letter is the bytes C3 A4, which are -61 and -92 when signed. The sum comes to
  // -560.
  EXPECT_EQ(AssetStoreHashName(u"\u00e4"), (52 - 61) * 52 - 92) << "bytes are signed";
}

struct Choices {
  bool isOn = true;
  int32_t step = 2;
  CXString format = u"JPEG";
};

// Ties each member to the GUID under which it is stored. Only `step` has limits, 1 and 10.
constexpr OptionTable kChoices(Option("5D6A4B54-0C1B-4E57-9C1D-0A6C4D1F7E01"_guid, &Choices::isOn),
                               Option("5D6A4B54-0C1B-4E57-9C1D-0A6C4D1F7E02"_guid, &Choices::step, 1, 10),
                               Option("5D6A4B54-0C1B-4E57-9C1D-0A6C4D1F7E03"_guid, &Choices::format));

TEST(OptionTable, KeepsValuesWithinTheirLimits) {
  const auto options = makeObject<MemoryOptions>();
  EXPECT_TRUE(kChoices.areEqual(kChoices.load(nullptr), Choices()));
  EXPECT_TRUE(kChoices.areEqual(kChoices.load(options), Choices()));
  // 10 is the upper limit itself and has to survive, so the range includes its ends.
  const Choices chosen{false, 10, u"PNG"};
  ASSERT_TRUE(kChoices.save(options, chosen));
  EXPECT_TRUE(kChoices.areEqual(kChoices.load(options), chosen));
  EXPECT_FALSE(kChoices.areEqual(chosen, {false, 10, u"PDF"}));
  // Saving 11 succeeds, yet loading answers the default 2: a value out of range is neither cut to
  // 10 nor does the 10 saved before come back.
  ASSERT_TRUE(kChoices.save(options, {.step = 11}));
  EXPECT_EQ(kChoices.load(options).step, 2);
}

/// Notes what it is asked to do.
class NotingConverter final : public CConverterModule {
 public:
  // What the user is made to answer; while it is empty, askParameters acts as a cancel.
  std::optional<CXString> answer;
  CXString shown;
  CXString used;

 private:
  HRESULT convert(const Conversion& job, bool*, IAssetAccess**) override {
    used = job.parameters;
    return S_OK;
  }
  // The text "wrong" stands for parameters that no target can be made from, to try the failing
  // path.
  std::optional<TargetFile> targetFor(const CXString& sourceName, const CXString& parameters) override {
    if (parameters == u"wrong") return std::nullopt;
    return TargetFile{sourceName + u".jpg", u"jpg"};
  }
  std::optional<CXString> askParameters(const CXString& current) override {
    shown = current;
    return answer;
  }
  CXString defaultParameters() const override { return u"default"; }
};

// The order of sources: text in the pack wins, a pack without text means the defaults, and with no
// pack at all the user is asked, if that is allowed.
TEST(Converter, TakesParametersFromThePackTheUserOrTheDefaults) {
  const auto converter = makeObject<NotingConverter>();
  const auto process = [&](IPack* parameters, bool interactive) {
    bool created = false;
    return converter->Process(nullptr, nullptr, queryInterface<IPackSDK>(parameters), nullptr, interactive, &created,
                              nullptr);
  };
  ASSERT_OK(process(packs::record(kParameterTextKey, CXString(u"mine")), false));
  EXPECT_EQ(converter->used, u"mine");
  ASSERT_OK(process(newRecordPack(), false));
  EXPECT_EQ(converter->used, u"default");
  EXPECT_FAILS(process(nullptr, false), Error::kBadArgument);
  // `answer` is still empty here, so asking ends in a cancel; the next call differs just by the
  // answer.
  EXPECT_FAILS(process(nullptr, true), Error::kUserCancel);
  converter->answer = u"asked";
  ASSERT_OK(process(nullptr, true));
  EXPECT_EQ(converter->used, u"asked");
}

TEST(Converter, ACancelLeavesTheParametersAlone) {
  const auto converter = makeObject<NotingConverter>();
  const auto before = packs::record(kParameterTextKey, CXString(u"before"));
  const auto result = newPack();
  EXPECT_FAILS(converter->EditParameters(before.as<IPackSDK>(), result.as<IPackSDK>()), Error::kUserCancel);
  EXPECT_EQ(converter->shown, u"before");
  // The result pack is as empty as newPack left it, so a cancel writes nothing to it.
  EXPECT_EQ(packs::kind(result), 0u);
  converter->answer = u"after";
  // Without a pack to start from, the user is shown the defaults, and the answer goes into the
  // result.
  ASSERT_OK(converter->EditParameters(nullptr, result.as<IPackSDK>()));
  EXPECT_EQ(converter->shown, u"default");
  EXPECT_EQ(parameterText(result.as<IPackSDK>()), u"after");
}

TEST(Converter, DescribesItsResultWhollyOrNotAtAll) {
  const auto converter = makeObject<NotingConverter>();
  CXString name, extension, type, creator;
  EXPECT_EQ(converter->GetTargetInfoForName(u"a", u"wrong", &name, &extension, &type, &creator), E_FAIL);
  // Even the name stays empty after a failure, so a caller never sees half an answer.
  EXPECT_TRUE(name.isEmpty());
  EXPECT_OK(converter->GetTargetInfo(memoryAsset(u"a", {}), u"", &name, &extension, &type, &creator));
  // The name already ends in ".jpg" and the extension comes without a dot, hence "a.jpgjpg" for
  // the two joined.
  EXPECT_EQ(name + extension, u"a.jpgjpg");
}

TEST(AppleDouble, GivesBackTheForkAndTheFinderData) {
  const FinderInfo finder{u"JPEG", u"8BIM", 0x0400};
  ByteWriter file;
  // The 3 is the length of the fork "abc". The Finder data follow it directly, so a wrong length
  // would shift them.
  file.bytes(apple_double::headerFor(3, true)).text("abc").bytes(finder.toBytes());
  const auto stream = newMemoryStream(file.view());
  const auto fork = apple_double::openEntry(stream, apple_double::EntryID::kResourceFork);
  ASSERT_TRUE(fork);
  EXPECT_THAT(*streams::readAll(fork), ElementsAre('a', 'b', 'c'));
  const auto found = apple_double::readFinderInfo(stream);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->type + found->creator, u"JPEG8BIM");
  EXPECT_EQ(found->flags, finder.flags);
  EXPECT_FALSE(apple_double::readComment(stream));
  // The Finder data are the last bytes of the file, so dropping one byte cuts into them, and the
  // reader must refuse them rather than answer a part.
  EXPECT_FALSE(apple_double::readFinderInfo(newMemoryStream(file.view().first(file.size() - 1)))) << "cut short";
}

}  // namespace
