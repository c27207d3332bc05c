// What the document's Encrypt dictionary asks for. Only files that open without a password are decrypted.
#include "plugins/filters/pdf/document/pdf_doc.h"

void CPDFDoc::ReadEncryptDictionary() {
  constexpr uint32_t kNamedFilters = 4;
  const PdfDictionary encrypt = resolveDictionary(trailer_.encrypt);
  const auto text = [&](const char* key) {
    const PdfValue value = resolve(encrypt[key]);
    return value.string() ? *value.string() : std::string();
  };
  const auto name = [&](const char* key, std::string_view fallback) {
    return std::string(encrypt[key].name() ? *encrypt[key].name() : fallback);
  };
  security_.ownerCheck = text("O");
  security_.userCheck = text("U");
  security_.fileID = trailer_.ids[0].bytes;
  security_.permissions = static_cast<uint32_t>(encrypt["P"].integer().value_or(0));
  security_.revision = encrypt["R"].count().value_or(2);
  security_.version = encrypt["V"].count().value_or(1);
  security_.encryptsMetadata = encrypt["EncryptMetadata"].boolean().value_or(true);

  const uint32_t keyBits =
      CCryptFilter::soundKeyBits(encrypt["Length"].integer().value_or(0), CCryptFilter::kDefaultKeyBits);
  if (security_.version < kNamedFilters) {
    CCryptFilter only(CCryptFilter::Method::kRC4, keyBits);
    only.AuthenticateUser({}, security_);
    streamFilter_ = stringFilter_ = embeddedFileFilter_ = only;
    return;
  }
  security_.streamFilter = name("StmF", CEncryptInfo::kIdentity);
  security_.stringFilter = name("StrF", CEncryptInfo::kIdentity);
  security_.embeddedFileFilter = name("EFF", security_.streamFilter);
  streamFilter_ = cryptFilterNamed(encrypt, security_.streamFilter, keyBits);
  stringFilter_ = cryptFilterNamed(encrypt, security_.stringFilter, keyBits);
  embeddedFileFilter_ = cryptFilterNamed(encrypt, security_.embeddedFileFilter, keyBits);
}

CCryptFilter CPDFDoc::cryptFilterNamed(const PdfDictionary& encrypt, const std::string& name, uint32_t keyBits) const {
  const PdfValue& filters = encrypt["CF"];
  const PdfDictionary* filter = filters.dictionary() ? (*filters.dictionary())[name].dictionary() : nullptr;
  if (!filter) return {};
  const auto method = (*filter)["CFM"].isName("AESV2") ? CCryptFilter::Method::kAES : CCryptFilter::Method::kRC4;
  CCryptFilter result(method, CCryptFilter::soundKeyBits((*filter)["Length"].integer().value_or(0), keyBits));
  result.AuthenticateUser({}, security_);
  return result;
}

PdfValue CPDFDoc::decrypted(const PdfValue& value, PDFReference owner) const {
  if (security_.version >= 4 && security_.stringFilter == CEncryptInfo::kIdentity) return value;
  if (value.string()) {
    const auto plain = stringFilter_.Decrypt(bytesOf(*value.string()), owner);
    return CPDFText(plain ? std::string(plain->begin(), plain->end()) : std::string(), value.text()->kind);
  }
  if (value.array()) {
    PdfArray items;
    for (const PdfValue& item : *value.array()) items.push_back(decrypted(item, owner));
    return items;
  }
  if (value.dictionary()) {
    PdfDictionary entries;
    for (const auto& [key, entry] : *value.dictionary()) entries.add(key, decrypted(entry, owner));
    return entries;
  }
  return value;
}

const CCryptFilter* CPDFDoc::filterFor(const PdfDictionary& dictionary) const {
  const PdfValue& type = dictionary["Type"];
  if (!isEncrypted() || type.isName("XRef") || (type.isName("Metadata") && !security_.encryptsMetadata)) return nullptr;
  const bool isEmbedded = type.isName("EmbeddedFile");
  const std::string& name = isEmbedded ? security_.embeddedFileFilter : security_.streamFilter;
  if (security_.version >= 4 && name == CEncryptInfo::kIdentity) return nullptr;
  return isEmbedded ? &embeddedFileFilter_ : &streamFilter_;
}
