#include "app-3d/hotfix-core/mvc/BaseMediator.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/mvc/BlockMediator.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/text/Guid.h"

namespace Hotfix::Core {

RT_CLASS(BaseMediator, RT_BASES(Mediator, WidgetOwner));

rt::CancelToken BaseMediator::GetToken() {
  return _token.Get(IsDisposed(), "Mediator has been destroyed, TokenSource is null.");
}
rt::Ref<rt::CancelSource> BaseMediator::CreateTokenSource() { return AppCore::CreateTokenSource(GetToken()); }

rt::Ref<BaseWidget> BaseMediator::AddWidget(const rt::Type& type, const rt::Ref<rt::Transform>& onObject) {
  if (!type.IsSubclassOf(BaseWidget::StaticType()))
    throw rt::InvalidOperationException(std::string(type.GetFullName()) + " must inherit from type BaseWidget");
  return WidgetOwner::AddWidget(type, onObject);
}

std::string BaseMediator::MakeBlockName(const rt::Type& type) {
  return rt::Format("{0}_{1:N}", std::string(type.GetName()), rt::Guid::New());
}
rt::Ref<BlockMediator> BaseMediator::CreateBlockInstance(const rt::Type& type, const std::string& name,
                                                         const rt::Ref<rt::Object>& view) {
  auto block = rt::Cast<BlockMediator>(type.Make());
  block->SetName(name);
  block->SetViewComponent(view);
  return block;
}
std::string BaseMediator::RegisterBlock(const rt::Type& type, const rt::Ref<rt::Object>& view) {
  rt::Ref<BlockMediator> block = CreateBlockInstance(type, MakeBlockName(type), view);
  MvcUtil::RegisterBlockMediator(block);
  return Keep(block);
}
std::string BaseMediator::Keep(const rt::Ref<BlockMediator>& block) {
  _blocks.push_back(block);
  if (HasEnded()) ClearAllBlocks();
  return block->GetName();
}
void BaseMediator::RemoveBlock(const std::string& name) {
  if (name.empty()) return;
  if (name == GetName()) throw rt::InvalidOperationException("请使用接口RemoveBlockSelf");
  auto found = std::ranges::find(_blocks, name, [](const rt::Ref<BlockMediator>& block) { return block->GetName(); });
  if (found == _blocks.end()) return rt::LogWarning("无法找到逻辑块: " + name);
  _blocks.erase(found);
  MvcUtil::RemoveBlockMediator(name);
}
void BaseMediator::RemoveBlockSelf() {
  ClearAllBlocks();
  MvcUtil::RemoveBlockMediator(GetName());
}
void BaseMediator::ClearAllBlocks() {
  for (const rt::Ref<BlockMediator>& block : std::exchange(_blocks, {})) MvcUtil::RemoveBlockMediator(block->GetName());
}

void BaseMediator::OnRemove() {
  _token.Cancel();
  ClearAllBlocks();
  EndWidgets(IsDestroyObject);
  OnRemoved();
  _token.Dispose();
  _isDisposed = true;
}

}  // namespace Hotfix::Core
