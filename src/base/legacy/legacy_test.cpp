/*
 * Checks the older record packs, requests, permissions and state tables, mostly by writing a pack
 * and reading it back. The record tests start from `sampleRecord`, whose values are chosen to show
 * mistakes in sign, length, byte order and code page. `keysOf` turns the items of a pack into one
 * text, so that a single comparison covers both which items there are and their order.
 */
#include <gmock/gmock.h>

#include "base/legacy/data_record.h"
#include "base/legacy/permissions.h"
#include "base/legacy/record_info.h"
#include "base/legacy/record_pack.h"
#include "base/legacy/request.h"
#include "base/legacy/state_table.h"
#include "base/pack/pack.h"
#include "base/text/iso_string.h"
#include "base/text/pascal_string.h"

namespace {

std::u16string keysOf(PackView record) {
  std::u16string keys;
  // The four characters of the key start at the second character of the code's text. Keys padded
  // with spaces, such as "id  ", keep them.
  for (const PackItem& item : record) keys += upkCodeText(item.key).substr(1, 4) + u",";
  return keys;
}

DataRecord sampleRecord() {
  DataRecord record;
  EXPECT_TRUE(urtInitDataRec(&record));
  record.fileType = "JPEG"_fcc;
  record.fileCreator = "abcd"_fcc;
  // Negative, to show that the sign survives the way from 16 bits to the 32 of the pack and back.
  record.state = -2;
  // 3.0 as a 16.16 fixed-point number, 196608.
  record.width = 3 << 16;
  record.mayDelete = true;
  upsAssign("caf\xE9.jpg", record.imageName.data(), record.imageName.size());
  upsAssign("ann", record.userName.data(), record.userName.size());
  // Longer than the 255 bytes that a Pascal string can hold.
  record.description = OwnedHandle::copyOf(bytesOf(std::string(300, 'd')));
  record.keywords = OwnedHandle::copyOf(bytesOf(std::array{4, 9}));
  return record;
}

TEST(LegacyRecord, PacksInTheFixedOrderAndUnpacksEqual) {
  Pack pack;
  ASSERT_TRUE(urcPackRecord(sampleRecord(), 7, pack.out()));
  EXPECT_EQ(keysOf(pack),
            u"id  ,FTyp,FFmt,ImKd,HRes,VRes,RcMd,ImNm,FlCr,FlCd,FlMd,DtSz,RsSz,FiCp,Widt,Heig,Stat,!chg,!del,User,RcCd,"
            u"Sftw,Thmb,MRef,Desc,Keyw,TySp,");
  // The file type has to read as text in memory, which is what the byte swap in packing is for.
  EXPECT_THAT(pack.view()["FTyp"_fcc].asArray<char>(), testing::ElementsAre('J', 'P', 'E', 'G'));
  EXPECT_EQ(pack.view().getLong("Stat"_fcc), -2);
  EXPECT_EQ(pack.view().getString("ImNm"_fcc), u"café.jpg");

  DataRecord unpacked;
  DataRecord copy;
  int32_t id = 0;
  ASSERT_TRUE(urtInitDataRec(&unpacked) && urtInitDataRec(&copy));
  ASSERT_TRUE(urcUnpackRecord(pack.get(), &unpacked, &id));
  ASSERT_TRUE(urtCopyDataRec(unpacked, &copy));
  Pack again;
  ASSERT_TRUE(urcPackRecord(copy, id, again.out()));
  // The record has gone through unpacking, copying and packing again. Comparing the whole packs
  // finds a packed field that any of these steps loses.
  EXPECT_TRUE(ummEqualHandle(pack.get(), again.get()));
}

TEST(LegacyRecord, UnpackingCutsTextsAndKeepsOtherFieldsEvenWithoutAnID) {
  Pack pack = Pack::record();
  // The user name's field has 32 bytes, one of them for the count, so 31 of the 400 letters
  // remain. The pack has no other item, so the file type and the description must stay as the
  // sample set them.
  ASSERT_TRUE(pack.putString("User"_fcc, std::u16string(400, u'x')));
  DataRecord record = sampleRecord();
  int32_t id = 0;
  EXPECT_FALSE(urcUnpackRecord(pack.get(), &record, &id));
  EXPECT_EQ(upsView(record.userName.data()), std::string(31, 'x'));
  EXPECT_EQ(record.fileType, "JPEG"_fcc);
  EXPECT_EQ(record.description.size(), 300);
}

TEST(LegacyRecord, ReducingKeepsOnlyTheListInformation) {
  Pack pack;
  // With an ID of 0 no "id  " item is written, so the reduced pack below begins with the file
  // type.
  ASSERT_TRUE(urcPackRecord(sampleRecord(), 0, pack.out()));
  RecordEditInfo edit;
  ASSERT_TRUE(urcGetEditInfo(pack.get(), &edit));
  EXPECT_EQ(edit.state, -2);
  EXPECT_EQ(edit.userName.view(), u"ann");

  ASSERT_TRUE(urcReduceToListInfo(pack.get()));
  EXPECT_EQ(keysOf(pack), u"FTyp,FFmt,ImKd,HRes,VRes,RcMd,ImNm,");
  RecordListInfo list;
  ASSERT_TRUE(urcGetListInfo(pack.get(), &list) && urcGetEditInfo(pack.get(), &edit));
  EXPECT_EQ(list.imageName.view(), u"café.jpg");
  EXPECT_EQ(list.horizontalResolution, -1);
  // The state was -2 before. Reading clears the structure first, so the deleted item now gives 0.
  EXPECT_EQ(edit.state, 0);
}

TEST(LegacyRecord, TimesMatchAcrossADaylightSavingShift) {
  // The times are 3600 seconds apart, in either order. One second more is no longer the same time.
  EXPECT_TRUE(urtSameDateTime(1000, 4600) && urtSameDateTime(4600, 1000));
  EXPECT_FALSE(urtSameDateTime(1000, 4601));
}

TEST(LegacyRequest, KeywordOperandIsReadOnlyWithItsText) {
  Pack request = Pack::record();
  uisString255 text{};
  int32_t keyword = 0;
  int32_t flags = 0;
  // An operand without a text can be stored, but reading it fails.
  ASSERT_TRUE(urtSetRequestKWOperand(5, 6, nullptr, request.get()));
  EXPECT_FALSE(urtGetRequestKWOperand(request.get(), &keyword, &flags, sizeof text, &text));

  ASSERT_TRUE(urtSetRequestKWOperand(8, 9, uisAssign(u"sea", &text), request.get()));
  // Emptied so that the comparison below sees what the getter wrote, not what was assigned for the
  // setter.
  text = {};
  ASSERT_TRUE(urtGetRequestKWOperand(request.get(), &keyword, &flags, sizeof text, &text));
  EXPECT_EQ(std::tuple(keyword, flags, uisView(&text)), std::tuple(8, 9, u"sea"));
  EXPECT_EQ(keysOf(request.view()["Oprd"_fcc]), u"KWID,Flgs,Strg,");
}

TEST(LegacyPermissions, NewListHasTheDefaultEntry) {
  Pack list;
  Pack entry;
  uint32_t permissions = 0;
  ASSERT_TRUE(urtNewUserPerms(list.out()) && upkListGetIndPack(list.get(), 0, entry.out()));
  ASSERT_TRUE(urtGetPermPermissions(entry.get(), &permissions));
  EXPECT_EQ(permissions, 0x8003u);
  EXPECT_EQ(entry.view().getString("PUsr"_fcc), u"");
}

TEST(LegacyStates, RoundTripAndShortList) {
  StateTable states;
  states[1].index = 12;
  states[1].name.assign(u"Approved");
  Pack list;
  ASSERT_TRUE(urtConvertStatesToPack(states, list.out()));

  StateTable read;
  EXPECT_TRUE(urtConvertPackToStates(list.get(), &read));
  // The entry with index 12 moves up to the first place and the list is one item short. Reading it
  // returns false but still fills the table from the items there are, and a free entry follows.
  ASSERT_TRUE(upkListDeleteItem(list.get(), 0));
  EXPECT_FALSE(urtConvertPackToStates(list.get(), &read));
  EXPECT_EQ(read[0].index, 12);
  EXPECT_EQ(read[0].name.view(), u"Approved");
  EXPECT_EQ(read[1].index, StateEntry::kFree);
}

}  // namespace
