// Fields that only Office documents fill.
#pragma once

#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"

namespace office_field_uid {

using namespace document_field_uid;
using slide_show_field_uid::kNotesText;
using slide_show_field_uid::kSlideText;

// A constant declared here hides one of the same name from document_field_uid when it is written
// as office_field_uid::name, because the lookup follows a using directive only if the namespace
// itself has no such name. A new name that is already in use there therefore changes, without an
// error, which field the code that includes this header means.
inline constexpr GUID kTemplate = "0530CFD3-E54B-4951-B10A-EC074FAF2184"_guid;
inline constexpr GUID kRevision = "20DCC383-D367-4DFA-ADF5-F70ADE511282"_guid;
inline constexpr GUID kEditingTime = "9DB2CB51-DEF2-4FE1-A04D-A6CA871D61EA"_guid;
inline constexpr GUID kSecurity = "41AD5D36-D067-43FF-B20D-FE3FCDAD2156"_guid;
inline constexpr GUID kCategory = "5CADA4D5-90DF-11D2-8E22-008048FDADA5"_guid;
inline constexpr GUID kPresentationFormat = "C17ED8C5-4480-4CC5-A8F5-ED2CD4585B17"_guid;
inline constexpr GUID kLineCount = "CAD8A496-9B9B-4177-BA05-1E023B767BAF"_guid;
inline constexpr GUID kNoteCount = "6FF07EF5-F454-4BBA-BD74-B7BB347766C8"_guid;
inline constexpr GUID kHiddenSlideCount = "0A232BA4-BE1D-49D9-9DE5-A8EC76674846"_guid;
inline constexpr GUID kClipCount = "6B197CB4-6D06-4B71-BD56-02CDDCB476D4"_guid;
inline constexpr GUID kManager = "6753DA02-47DE-417B-B154-A0834BAD6CA1"_guid;
inline constexpr GUID kCompany = "C5EF1D41-C781-4120-800E-92C915F96B73"_guid;
inline constexpr GUID kLinksOutOfDate = "5F146982-18D1-48C2-BA3E-6828F73EAAF3"_guid;
inline constexpr GUID kPartTitles = "952AAD76-B867-4261-BA27-40E379BB9705"_guid;
// COleDocReader asks whether the record wants this field before it reads the user properties, so a
// record that does not want it is spared the reading.
inline constexpr GUID kUserProperties = "2342C7A6-8CE5-4013-8C3E-3EA702EA8492"_guid;
inline constexpr GUID kFootnotes = "5846F8C8-AA81-41DC-9343-B4AF16272F03"_guid;
inline constexpr GUID kEndnotes = "ED0845B5-36EE-4A71-A576-BE7C8A924CDB"_guid;
inline constexpr GUID kTextBoxes = "F3A8EFC6-E7B1-4654-9F24-1E5C5A41803C"_guid;
inline constexpr GUID kCommentText = "0C8E7F19-C929-476A-BCBD-8211BD240D84"_guid;

}  // namespace office_field_uid
