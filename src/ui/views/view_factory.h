// Makes one kind of panel from its layout record. A factory is known for as long as it lives; most are static objects.
// Main thread only.
#pragma once

class CUI_BaseView;
class ZT_View;
struct IPack;

class CUI_ViewFactory {
 public:
  CUI_ViewFactory();
  CUI_ViewFactory(const CUI_ViewFactory&) = delete;
  CUI_ViewFactory& operator=(const CUI_ViewFactory&) = delete;
  virtual ~CUI_ViewFactory();

  /// False for a record of another kind. The panel belongs to `superview`.
  virtual bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) = 0;
  /// Asks every factory, the newest first.
  static bool createInstanceFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel);

 private:
  CUI_ViewFactory* next_;
};
