/*
 * Handlers are attached to a scene object through the extension functions, then set off by
 * stepping the loop or by direct engine calls. They write to the shared calls list, and Take
 * empties it, so an expectation covers only what came since the last Take.
 */
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/internal/FrameCalls.h"
#include "sub-apps/frwk/events/MonoEvents.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "sub-apps/frwk/tests/Runtime.h"

namespace frwk_tests {

using Extensions = ::SceneObjectExtensions;
using namespace Ferrowick::MonoEvents;

// A plain function has one address, so the handler given for removal can match the ones added.
void NoteUpdate() { calls.push_back("update"); }

class Forwarders : public Runtime {
 protected:
  Ref<rt::SceneObject> object = New<rt::SceneObject>("thing");
  // The text is captured by value, because the action runs after this call has returned.
  rt::Action<> Note(std::string what) {
    return [what] { calls.push_back(what); };
  }
  rt::Action<rt::Box> NoteWith(std::string what) {
    return [what](rt::Box argument) { calls.push_back(what + " " + argument.ToString()); };
  }
};

TEST_F(Forwarders, PassFramesAndStatesOn) {
  Extensions::HandleStartEvent(object, Note("start"));
  Extensions::HandleUpdateEvent(object, Note("update"));
  Extensions::HandleLateUpdateEvent(object, Note("late"));
  Extensions::HandleFixedUpdateEvent(object, Note("fixed"));
  Extensions::HandleOnEnableEvent(object, Note("enable"));  // not for the time before
  Extensions::HandleOnDisableEvent(object, Note("disable"));
  Extensions::HandleOnDestroyEvent(object, Note("destroy"));
  Extensions::HandleApplicationPauseEvent(object, NoteWith("pause"));
  // A step as long as one physics step brings exactly one fixed update into the frame.
  loop.Step(rt::Time::GetPhysicsStep());
  EXPECT_EQ(Take(), (Lines{"start", "fixed", "update", "late"}));
  object->SetActive(false);
  object->SetActive(true);
  rt::FrameCalls::SendPaused(true);
  EXPECT_EQ(Take(), (Lines{"disable", "enable", "pause True"}));
  // The object is still active here, so its end tells "disable" before "destroy".
  rt::DestroyImmediate(object);
  EXPECT_EQ(Take(), (Lines{"disable", "destroy"}));
}

TEST_F(Forwarders, AreSharedAndStay) {
  Extensions::HandleUpdateEvent(object, &NoteUpdate);
  Extensions::HandleUpdateEvent(object, &NoteUpdate);
  // Two adds less one removal leave one handler, hence a single "update" for the step.
  Extensions::UnHandUpdateEvent(object, &NoteUpdate);
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"update"}));
  Extensions::UnHandleAllMonoEvents(object);
  loop.Step();
  EXPECT_EQ(Take(), Lines{});
  // Both adds shared one component, and it stays after its handlers are gone.
  EXPECT_EQ(object->GetComponents<MonoEventUpdate>().size(), 1u);
  EXPECT_THROW(Extensions::HandleUpdateEvent(object, nullptr), rt::ArgumentNullException);
  rt::DestroyImmediate(object);
  // On a destroyed object both calls must pass without throwing.
  Extensions::HandleUpdateEvent(object, &NoteUpdate);
  Extensions::UnHandleAllMonoEvents(object);
}

TEST_F(Forwarders, PassContactsOn) {
  auto other = New<rt::SceneObject>("guest");
  auto zone = object->AddComponent<rt::BoxCollider>();
  zone->SetIsTrigger(true);
  auto guest = other->AddComponent<rt::BoxCollider>();
  // Without gravity the guest stays in the zone until it is moved, so no early "exit" can come.
  other->AddComponent<rt::RigidBody>()->useGravity = false;
  Extensions::HandleOnTriggerEnterEvent(object, NoteWith("enter"));
  Extensions::HandleOnTriggerExitEvent(object, NoteWith("exit"));
  // Expected to stay silent, since a trigger reports no collisions.
  Extensions::HandleOnCollisionEnterEvent(object, NoteWith("collision"));
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Lines{"enter guest (BoxCollider)"}));
  other->GetTransform()->SetPosition({9, 0, 0});
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Lines{"exit guest (BoxCollider)"}));
}

TEST_F(Forwarders, TellWhetherTheObjectIsSeen) {
  Extensions::HandleOnBecameVisibleEvent(object, Note("visible"));
  auto handler = object->GetComponent<MonoEventOnBecameVisibleInvisible>();
  // Reading the flag inside the handler shows that it changes before the handlers run: "unseen",
  // not "seen".
  Extensions::HandleOnBecameInvisibleEvent(object,
                                           [handler] { calls.push_back(handler->IsVisible ? "seen" : "unseen"); });
  Ref<rt::IRendererListener> renderer = handler;
  renderer->OnVisible(true);
  EXPECT_TRUE(handler->IsVisible);
  renderer->OnVisible(false);
  EXPECT_EQ(Take(), (Lines{"visible", "unseen"}));
  // Nobody listens yet, so only the second message leaves a "gizmos" line.
  object->SendMessage("OnDrawGizmos");
  Extensions::HandleOnDrawGizmosEvent(object, Note("gizmos"));
  object->SendMessage("OnDrawGizmos");
  EXPECT_EQ(Take(), (Lines{"gizmos"}));
}

}  // namespace frwk_tests
