#include "base/error/error_pack.h"

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/values/components_factory.h"
#include "interfaces/values/pack.h"

namespace {

constexpr FourCC kContextKey = "erLn"_fcc;

template <class Value, class Argument>
struct Field {
  FourCC key;
  HRESULT (IOrvidErrorInfo::*get)(Value*);
  HRESULT (IOrvidErrorInfo::*set)(Argument);
};

constexpr Field<int32_t, int32_t> kNumberFields[] = {
    {"erNu"_fcc, &IOrvidErrorInfo::getErrorCode, &IOrvidErrorInfo::setErrorCode},
    {"erNa"_fcc, &IOrvidErrorInfo::getSystemErrorCode, &IOrvidErrorInfo::setSystemErrorCode},
    {"erL#"_fcc, &IOrvidErrorInfo::getSourceLine, &IOrvidErrorInfo::setSourceLine},
};

constexpr Field<CXString, const CXString&> kTextFields[] = {
    {"erMs"_fcc, &IOrvidErrorInfo::getMessage, &IOrvidErrorInfo::setMessage},
    {"erMP"_fcc, &IOrvidErrorInfo::getMessageParameter, &IOrvidErrorInfo::setMessageParameter},
    {"erMN"_fcc, &IOrvidErrorInfo::getSystemMessage, &IOrvidErrorInfo::setSystemMessage},
    {"erMO"_fcc, &IOrvidErrorInfo::getModuleName, &IOrvidErrorInfo::setModuleName},
    {"erFN"_fcc, &IOrvidErrorInfo::getSourceFile, &IOrvidErrorInfo::setSourceFile},
};

bool appendError(Pack& list, IOrvidErrorInfo* error, const CXString& context) {
  Pack record = Pack::record();
  for (const auto& field : kNumberFields) {
    int32_t number = 0;
    if (SUCCEEDED((error->*field.get)(&number)) && !record.putLong(field.key, number)) return false;
  }
  for (const auto& field : kTextFields) {
    CXString text;
    if (SUCCEEDED((error->*field.get)(&text)) && !record.putString(field.key, text.view())) return false;
  }
  return record.putString(kContextKey, context.view()) && list.appendPack(record);
}

bool addErrorOfRecord(IOrvidErrorList* errors, PackView record) {
  if (!record.isRecord()) return fail(Error::kBadArgument);
  const auto error = createInstance<IOrvidErrorInfo>(CLSID_OrvidError);
  if (!error) return fail(Error::kErrorObjectNotCreated);
  for (const auto& field : kNumberFields) {
    if (const auto number = record.getLong(field.key)) (error.get()->*field.set)(*number);
  }
  for (const auto& field : kTextFields) {
    if (const auto text = record.getString(field.key)) (error.get()->*field.set)(*text);
  }
  return SUCCEEDED(errors->addError(record.getString(kContextKey).value_or(u""), error));
}

}  // namespace

bool uerCreatePackFromCollectedErrors(IComponentsFactory* factory, IOrvidErrorList* errors, IPack** pack) {
  int32_t count = 0;
  Pack list = Pack::list();
  if (!list || FAILED(errors->getCount(&count))) return false;
  for (int32_t i = 0; i < count; ++i) {
    CXString context;
    CInterfacePtr<IOrvidErrorInfo> error;
    if (FAILED(errors->getError(i, &context, error.out())) || !appendError(list, error, context)) return false;
  }
  const ByteSpan body = list.view().data();
  return SUCCEEDED(factory->newPackFromData(pack_type::kList, body.data(), static_cast<int32_t>(body.size()), pack));
}

bool uerCreateCollectedErrorsFromPack(IComponentsFactory* /*factory*/, IPack* pack, IOrvidErrorList** errors) {
  const auto handles = queryInterface<IPack5>(pack);
  Pack list;
  if (!handles || FAILED(handles->copyDataHandle(list.out())) || !list.view().isList()) {
    return fail(Error::kBadArgument);
  }
  const auto result = createInstance<IOrvidErrorList>(CLSID_OrvidErrorList);
  if (!result) return fail(Error::kErrorObjectNotCreated);
  PackIterator item = list.view().begin();
  for (; item != std::default_sentinel; ++item) {
    if (!addErrorOfRecord(result, item->value)) return false;
  }
  if (item.damaged()) return fail(Error::kBadArgument);
  return SUCCEEDED(result.handOut(errors));
}
