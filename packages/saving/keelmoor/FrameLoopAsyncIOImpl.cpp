/*
 * A queue enters itself in the list of a script on its parent object, which gives it a turn per
 * frame and drains it on the app's save event. The list holds strong references, so a queue lives
 * at least until it is disposed or the script is destroyed.
 */
#include "saving/keelmoor/FrameLoopAsyncIOImpl.h"

#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/KeepForApp.h"

namespace Keelmoor::FrameLoop {

class FrameLoopAsyncIOScript : public rt::Behaviour {
  RT_OBJECT(FrameLoopAsyncIOScript)
  std::vector<rt::Ref<FrameLoopAsyncIOImpl>> asyncIOList;

  void OnFrame() override {
    // Goes over a copy, since callers that go on during a turn may create or dispose queues and so
    // change the list.
    for (auto& queue : std::vector(asyncIOList)) queue->Step();
  }
  void OnCreated() override { rt::Application::onSave.Add({rt::WeakRef(this), &FrameLoopAsyncIOScript::Drain}); }
  void OnDestroyed() override {
    rt::Application::onSave.Remove({rt::WeakRef(this), &FrameLoopAsyncIOScript::Drain});
    // The list is emptied first and the base's Dispose called directly, as the override would look
    // for this script again.
    for (auto& queue : std::exchange(asyncIOList, {})) queue->AsyncIO::Dispose();
  }

 private:
  void Drain() {
    for (auto& queue : std::vector(asyncIOList)) queue->ForceComplete();
  }
};

FrameLoopAsyncIOImpl::FrameLoopAsyncIOImpl(rt::Ref<rt::SceneObject> parent) {
  if (!parent) {
    parent = rt::SceneObject::Find("/EngineAsyncIOImpl");
    if (!parent) parent = rt::New<rt::SceneObject>("EngineAsyncIOImpl");
    rt::KeepForApp(parent);
  }
  _parentObject = parent;
  parent->GetOrAddComponent<FrameLoopAsyncIOScript>()->asyncIOList.push_back(this);
}

void FrameLoopAsyncIOImpl::Dispose() {
  // Keeps the queue alive while the list drops what may be its last reference.
  rt::Ref self(this);
  AsyncIO::Dispose();
  if (auto parent = GetParentObject()) {
    if (auto script = parent->GetComponent<FrameLoopAsyncIOScript>()) std::erase(script->asyncIOList, self);
  }
}

RT_CLASS(FrameLoopAsyncIOScript, RT_BASES(rt::Behaviour));

}  // namespace Keelmoor::FrameLoop
