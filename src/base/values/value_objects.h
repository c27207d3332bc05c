// Short ways to make value objects, through one components factory that the whole process shares.
//
// A result is empty when the object cannot be made; the reason is then in the thread's error state. Safe to call from
// any thread.
#pragma once

#include <cstdint>
#include <span>

#include "interfaces/values/codec.h"
#include "interfaces/values/components_factory.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/file_ref.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/query.h"
#include "interfaces/values/record.h"
#include "platform/com/interface_ptr.h"

/// Lives as long as the process. Null while the components module cannot be loaded.
IComponentsFactory* componentsFactory();

/// A pack without data.
CInterfacePtr<IPack> newPack();
/// A pack with a copy of this binary form, unchecked.
CInterfacePtr<IPack> newPack(std::span<const uint8_t> binaryForm);
CInterfacePtr<IPack> newRecordPack();
CInterfacePtr<IPack> newListPack();

CInterfacePtr<IRecord> newRecord();

CInterfacePtr<IFileRef> newFileRef();
CInterfacePtr<IFileRef> newFileRef(const CXString& path);

/// `ids` may be in any order and may repeat.
CInterfacePtr<IIDList> newIDList(std::span<const int32_t> ids = {});
CInterfacePtr<IUnsortedIDList> newUnsortedIDList(std::span<const int32_t> ids = {});

CInterfacePtr<IQuery> newQuery();
CInterfacePtr<IQuery> newQuery(const CXString& table);
CInterfacePtr<IComplexQuery> newComplexQuery();

/// Holds a copy of `bytes`, and is placed at its start.
CInterfacePtr<IDataStream> newMemoryStream(std::span<const uint8_t> bytes = {});
CInterfacePtr<IDataStream> newSubStream(IDataStream* parent, uint64_t start, uint64_t length);
/// The file must exist, also for writing.
CInterfacePtr<IDataStream> openFileStream(const CXString& path, StreamMode mode = StreamMode::kRead);

CInterfacePtr<ICodec> newZLibCodec();
