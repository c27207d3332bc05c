/*
 * Replaces a text that consists of a single radical sign by the unified character at the same
 * place in a table, and leaves other texts as they are.
 */
#include "plugins/filters/pdf/text/radicals.h"

#include "base/text/utf8.h"

namespace pdf_text {
namespace {

constexpr char32_t kFirst = 0x2E80;
/// By Unicode's property Equivalent_Unified_Ideograph. A sign without such a character stands for itself.
constexpr std::u32string_view kCharacters =
    U"⺀厂乛乚乙亻冂𠘨刀刂卜㔾小小兀尣尢𡯂巳幺彑彐忄心扌攵⺚旡日月歺母民氵氺灬爫"
    U"爫"
    U"丬牛犭王𤴔目示礻𥫗糹纟罓罒㓁冗𦉫羊𦍌𦍋耂肀聿肉𦥑艹艹艹虎衤覀西见角𧢲讠贝𧾷车"
    U"辶辶辶邑钅長镸长门𨸏阝雨青韦页风飞食𩙿飠饣𩠐马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜龙龜"
    U"亀龟⻴⻵⻶⻷⻸⻹⻺⻻⻼⻽⻾⻿一丨丶丿乙亅二亠人儿入八冂冖冫几凵刀力勹匕匚匸"
    U"十"
    U"卜卩厂厶又口囗土士夂夊夕大女子宀寸小尢尸屮山巛工己巾干幺广廴廾弋弓彐彡彳心戈"
    U"戶手支攴文斗斤方无日曰月木欠止歹殳毋比毛氏气水火爪父爻爿片牙牛犬玄玉瓜瓦甘生"
    U"用田疋疒癶白皮皿目矛矢石示禸禾穴立竹米糸缶网羊羽老而耒耳聿肉臣自至臼舌舛舟艮"
    U"色艸虍虫血行衣襾見角言谷豆豕豸貝赤走足身車辛辰辵邑酉釆里金長門阜隶隹雨靑非面"
    U"革韋韭音頁風飛食首香馬骨高髟鬥鬯鬲鬼魚鳥鹵鹿麥麻黃黍黑黹黽鼎鼓鼠鼻齊齒龍龜龠";

}  // namespace

void replaceRadical(std::u16string& text) {
  // For a letter below kFirst the unsigned difference wraps round to a huge index, so the one
  // check below covers both ends. U+2F50 gives index 208.
  const size_t index = text.size() == 1 ? size_t{text.front()} - kFirst : kCharacters.size();
  if (index >= kCharacters.size()) return;
  text.clear();
  text::appendCodePoint(text, kCharacters[index]);
}

}  // namespace pdf_text
