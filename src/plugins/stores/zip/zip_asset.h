// The members of an archive and its folders, as assets.
#pragma once

#include "interfaces/assets/zip_assets.h"
#include "plugins/sdk/mac/apple_double.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/zip/zip_archive.h"

/// For this store's own use, through whatever wrapper the host has put around a member.
struct IZipMember : IUnknown {
  static constexpr IID kIID = "C72793A7-7F57-4F90-A36F-2C9D5CFDA483"_guid;

  virtual const CZipArchive& archive() const = 0;
  virtual size_t index() const = 0;
  /// Null, with the reason reported, when the member cannot be read.
  virtual std::shared_ptr<ByteSource> data() = 0;
  /// Reports the damage that a reader has come across, if there was any.
  virtual void reportDamage() = 0;
  /// Where we don't know how the member is packed or encrypted, that is remarked once of its archive.
  virtual void remarkUnsupported() = 0;
};

/// Knows its member by the place in the archive, since two may have one name. Safe to call from any thread.
class CZipAssetAccess final : public ComDerived<CMemberAsset, IZipAssetAccess, IZipMember, IMacFileAssetAccess2> {
 public:
  CZipAssetAccess(std::shared_ptr<const CZipArchive> archive, size_t index, std::optional<MemberKey> key);

  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetFinderFlags(uint16_t* flags) override;
  HRESULT GetContainer(IAssetAccess** container) override;
  HRESULT Reveal() override;

  HRESULT IsEncrypted(bool* encrypted) override;
  HRESULT GetSizes(uint32_t* compressed, uint32_t* uncompressed) override;
  HRESULT GetMemberPath(CXString* path) override;
  HRESULT GetMemberComment(CXString* comment) override;
  HRESULT GetArchiveAsset(IAssetAccess** archive) override { return GetContainerAsset(archive); }
  HRESULT GetChecksum(uint32_t* checksum) override;

  const CZipArchive& archive() const override { return *archive_; }
  size_t index() const override { return index_; }
  std::shared_ptr<ByteSource> data() override;
  void reportDamage() override;
  void remarkUnsupported() override;

 private:
  const tZipEntry& entry() const { return archive_->members()[index_]; }
  CInterfacePtr<IDataStream> openData() override;
  CInterfacePtr<IDataStream> openFork() override;
  /// The member in which Mac OS X keeps the rest of this one; null when there is none.
  IDataStream* companion();

  const std::shared_ptr<const CZipArchive> archive_;
  const size_t index_;
  const std::optional<MemberKey> key_;
  const DamageFlag damage_ = std::make_shared<std::atomic<bool>>(false);
  std::mutex lock_;
  std::shared_ptr<ByteSource> data_;
  CInterfacePtr<IDataStream> companion_;
};

/// A folder inside an archive, or the root of its folders.
class CZipContainer final : public CMemberAsset {
 public:
  CZipContainer(std::shared_ptr<const CZipArchive> archive, std::string_view path);

  bool IsContainer() override { return true; }
  HRESULT GetContainer(IAssetAccess** container) override;
  HRESULT CreateChild(const GUID& type, const CXString& name, int32_t, IAssetAccess** child) override;

 private:
  CInterfacePtr<IDataStream> openData() override { return nullptr; }

  const std::shared_ptr<const CZipArchive> archive_;
  const std::string path_;  ///< Without a slash at the end.
};

/// Lists all members as one flat list, except hidden files.
class CZipAssetParser final : public ComObject<IAssetParser, IAskingAssetParser> {
 public:
  explicit CZipAssetParser(std::shared_ptr<const CZipArchive> archive) : archive_(std::move(archive)) {}

  HRESULT Next(IAssetAccess** asset, GUID* type) override;
  HRESULT AskNothing() override {
    question_ = PasswordQuestion::kNone;
    return S_OK;
  }

 private:
  const std::shared_ptr<const CZipArchive> archive_;
  PasswordQuestion question_ = PasswordQuestion::kBrowsing;
  size_t next_ = 0;
};

/// Null when the user has cancelled the question for its password.
CInterfacePtr<IAssetAccess> memberAt(const std::shared_ptr<const CZipArchive>& archive, size_t index,
                                     PasswordQuestion question);
/// The first one with that stored name; null when there is none.
CInterfacePtr<IAssetAccess> memberNamed(const std::shared_ptr<const CZipArchive>& archive, std::string_view name,
                                        PasswordQuestion question);
