// Work that the application does later and then deletes: see ZT_Application::AddTask. Main thread only.
#pragma once

class ZT_Pane;

class ZT_M_DeferredTask {
 public:
  virtual ~ZT_M_DeferredTask() = default;
  virtual void DoTask() {}
};

class ZT_DeferredPaneDeleter : public ZT_M_DeferredTask {
 public:
  explicit ZT_DeferredPaneDeleter(ZT_Pane* pane) : pane_(pane) {}
  void DoTask() override;

 private:
  ZT_Pane* pane_;
};
