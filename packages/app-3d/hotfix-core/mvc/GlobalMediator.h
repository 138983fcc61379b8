#pragma once
#include "app-3d/hotfix-core/mvc/BaseMediator.h"

namespace Hotfix::Core {

// Lives as long as the game does, and so do its blocks.
class GlobalMediator : public BaseMediator {
  RT_OBJECT(GlobalMediator)
 public:
  explicit GlobalMediator(std::string name) : BaseMediator(std::move(name)) {}
  void OnRegister() override;
  using BaseMediator::RegisterBlock;
  std::string RegisterBlock(const rt::Type& type, const rt::Ref<rt::Object>& view) override;

 protected:
  virtual void OnInit() {}
};

}  // namespace Hotfix::Core
