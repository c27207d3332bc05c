/*
 * Binds two Java classes, one for an asset format and one for the list of formats, to the C++
 * objects behind them. Each table pairs a Java native with a function wrapped by `native`, mostly
 * a member function taken as it stands. The definitions at the end give each table to its class.
 * Nothing is stored here, so results and failures come from the C++ objects.
 */
#include "cataloging/assets/asset_formats.h"
#include "java/peers.h"
#include "model/session/pictara_session.h"

namespace {

using Format = java::AssetFormat;
constexpr JavaMethod kFormatNatives[] = {
    {Format::finalizeNative, finalizeNative},
    {Format::getPictaraSession, native<getInheritedSession<CAssetFormat>>()},
    {Format::getExtension, native<&CAssetFormat::getExtension>()},
    {Format::getFileFormat, native<&CAssetFormat::getFileFormat>()},
    {Format::getIsActive, native<&CAssetFormat::getIsActive>()},
    {Format::setIsActive, native<&CAssetFormat::setIsActive>()},
    {Format::getName, native<&CAssetFormat::getName>()},
    {Format::getFilterClassUID, native<&CAssetFormat::getFilterClassUID>()},
    {Format::getFormatIndexInFilter, native<&CAssetFormat::getFormatIndexInFilter>()},
};

using Formats = java::AssetFormats;
constexpr JavaMethod kFormatsNatives[] = {
    {Formats::finalizeNative, finalizeNative},
    {Formats::getPictaraSession, native<getInheritedSession<CAssetFormats>>()},
    {Formats::countAssetFormats, native<&CAssetFormats::countAssetFormat>()},
    {Formats::getAssetFormat, native([](CAssetFormats& formats, int32_t index, CAssetFormat** format) {
       // Wrapped in a lambda because `getAssetFormat` takes either an index or a name, and a bare
       // member pointer would not say which is meant.
       return formats.getAssetFormat(index, format);
     })},
    {Formats::getAssetFormat1, native([](CAssetFormats& formats, const CXString& name, CAssetFormat** format) {
       return formats.getAssetFormat(name, format);
     })},
    {Formats::moveAssetFormat, native<&CAssetFormats::moveAssetFormat>()},
};

}  // namespace

CJNIClassRegistration java::AssetFormat::registration = javaClass<java::AssetFormat, kFormatNatives>();
CJNIClassRegistration java::AssetFormats::registration = javaClass<java::AssetFormats, kFormatsNatives>();
