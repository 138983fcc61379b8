#pragma once
#include "app-3d/hotfix-core/mvc/BaseView.h"

namespace Hotfix::Core {

class ViewMediator;

// A window of the UIManager. It is made without arguments, and makes its mediator itself:
//
//   void ShopView::InitMediator() { MvcUtil::InitViewMediator(this, rt::New<ShopMediator>(this)); }
class WindowView : public BaseView {
  RT_OBJECT(WindowView)
 public:
  // What it was shown with.
  std::vector<rt::Box> data;
  // The facade keeps it.
  rt::WeakRef<ViewMediator> mediator;

  virtual void InitMediator() {}
  void Setup();
};

}  // namespace Hotfix::Core
