#pragma once
#include "app-3d/hotfix-core/mvc/BaseCommand.h"
#include "app-3d/hotfix-core/mvc/BaseWidget.h"

namespace Hotfix::Core {

class BlockMediator;

// Speaks for a scene, a view or a part of the game's logic. Removed, it takes its widgets, blocks and started work
// along.
class BaseMediator : public Mediator, public WidgetOwner {
  RT_OBJECT(BaseMediator)
 public:
  using Mediator::Mediator;

  // These return a token, or a source of tokens, that is cancelled when the mediator is removed.
  rt::CancelToken GetToken();
  rt::Ref<rt::CancelSource> CreateTokenSource();

  using WidgetOwner::AddWidget;
  // InvalidOperationException for a class that is no widget's.
  rt::Ref<BaseWidget> AddWidget(const rt::Type& type, const rt::Ref<rt::Transform>& onObject) override;

  // Gives the name that the new block is known by.
  template <class M>
  std::string RegisterBlock(const rt::Ref<rt::Object>& view = nullptr) {
    return RegisterBlock(M::StaticType(), view);
  }
  template <class M>
  std::string RegistBlock(const rt::Ref<rt::Object>& view = nullptr) {
    return RegisterBlock(M::StaticType(), view);
  }
  virtual std::string RegisterBlock(const rt::Type& type, const rt::Ref<rt::Object>& view);
  // InvalidOperationException for its own name: that is what RemoveBlockSelf is for.
  void RemoveBlock(const std::string& name);
  void RemoveBlockSelf();
  void ClearAllBlocks();

  std::vector<std::string> ListNotificationInterests() override { return ListenNotices(); }
  void HandleNotification(const Notification& notification) override {
    HandleNotices(notification.name, ArgsOf(notification));
  }
  void OnRegister() override { OnRegistered(); }
  void OnRemove() override;

 protected:
  virtual std::vector<std::string> ListenNotices() = 0;
  virtual void HandleNotices(const std::string& name, const Args& args) = 0;
  virtual void OnRegistered() {}
  virtual void OnRemoved() {}

  // Removed, the mediator destroys the objects of its widgets.
  bool IsDestroyObject = false;

  static rt::Ref<BlockMediator> CreateBlockInstance(const rt::Type& type, const std::string& name,
                                                    const rt::Ref<rt::Object>& view);
  static std::string MakeBlockName(const rt::Type& type);
  // Takes in a block that was registered, and gives its name. One that comes after the mediator's end goes at once.
  std::string Keep(const rt::Ref<BlockMediator>& block);

 private:
  std::vector<rt::Ref<BlockMediator>> _blocks;
  LazyToken _token;
};

}  // namespace Hotfix::Core
