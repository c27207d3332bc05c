// The kinds of row of an information view, for CInfoItem::Create. A new row belongs to the contents.
#pragma once

#include "apps/folionix/info/info_item.h"

namespace info {

CInfoItem* makeTextItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeFlagItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makePopupItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeRadioItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeCheckListItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeRatingItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makePictureItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeSoundItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeCategoriesItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeRelationsItem(CInfoContents& contents, const tViewFieldInfo& field);
CInfoItem* makeReferencesItem(CInfoContents& contents, const tViewFieldInfo& field);

}  // namespace info
