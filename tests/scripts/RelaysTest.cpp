// Five rooms hand what the engine tells an object on to listeners, each in its own way. Here they hear the same day.
#include <gtest/gtest.h>

#include "engine/device/Application.h"
#include "engine/physics/Collision2D.h"
#include "engine/scene/SceneManager.h"
#include "games-2d/events/SceneObjectExtension.h"
#include "scene-tools/coding-tools/ColliderExtension.h"
#include "scene-tools/mono-events/Mono_Extensions.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"

namespace {

using Object = rt::Ref<rt::SceneObject>;

struct Note {
  std::string* diary;
  const char* what;
  void operator()() const { *diary += std::string(what) + " "; }
  void operator()(const rt::Box& argument) const { *diary += std::string(what) + ":" + argument.ToString() + " "; }
};

#define HEAR(Operation, what) \
  if constexpr (requires { Front::Operation(door, Note{diary, what}); }) Front::Operation(door, Note{diary, what});
#define HEAR_CONTACTS(Operation, Suffix) \
  HEAR(Operation##Enter##Suffix, "enter") HEAR(Operation##Stay##Suffix, "stay") HEAR(Operation##Exit##Suffix, "exit")

// Three of them have the same names for nearly all.
template <class Front>
void Listen(const Object& door, std::string* diary) {
  HEAR(HandleStartEvent, "start")
  HEAR(HandleFixedUpdateEvent, "step")
  HEAR(HandleUpdateEvent, "frame")
  HEAR(HandleLateUpdateEvent, "late")
  HEAR(HandleOnEnableEvent, "enable")
  HEAR(HandleOnDisableEvent, "disable")
  HEAR(HandleApplicationPauseEvent, "pause")
  HEAR(HandleOnDestroyEvent, "destroy")
  HEAR_CONTACTS(HandleOnCollision, Event)
  HEAR_CONTACTS(HandleOnTrigger, Event)
  HEAR_CONTACTS(HandleOnCollision, 2D)
  HEAR_CONTACTS(HandleOnTrigger, 2D)
  HEAR_CONTACTS(HandleOnCollision, 2DEvent)
  HEAR_CONTACTS(HandleOnTrigger, 2DEvent)
}

template <>
void Listen<Tovu::E3D::Events::Mono_Extensions>(const Object& door, std::string* diary) {
  using Front = Tovu::E3D::Events::Mono_Extensions;
  auto note = [&](const char* what) { return Note{diary, what}; };
  Front::OnStartDestroy(door, note("start"), note("destroy"));
  Front::OnFixedUpdate(door, note("step"));
  Front::OnUpdate(door, note("frame"));
  Front::OnLateUpdate(door, note("late"));
  Front::OnEnableDisable(door, note("enable"), note("disable"));
  Front::OnApplicationPause(door, note("pause"));
  Front::OnCollision(door, note("enter"), note("stay"), note("exit"));
  Front::OnTriggerAll(door, note("enter"), note("stay"), note("exit"));
  Front::OnCollision2D(door, note("enter"), note("stay"), note("exit"));
  Front::OnTrigger2D(door, note("enter"), note("stay"), note("exit"));
}

template <>
void Listen<Kestrum::CodingTools::ColliderExtension>(const Object& door, std::string* diary) {
  using Front = Kestrum::CodingTools::ColliderExtension;
  const Note enter{diary, "enter"}, stay{diary, "stay"}, exit{diary, "exit"};
  Front::OnCollision(door, enter, stay, exit);
  Front::OnTrigger(door, enter, stay, exit);
  Front::OnCollision2D(door, enter, stay, exit);
  Front::OnTrigger2D(door, enter, stay, exit);
}

TEST(Relays, HearTheSameDayInAllRooms) {
  const struct {
    void (*listen)(const Object&, std::string*);
    std::string frames, states, end;
  } fronts[] = {
      {&Listen<SceneObjectExtensions>, "start step frame late ", "pause:True disable enable ", "disable destroy "},
      {&Listen<Kestrum::Framework::ExtensionMethods::SceneObjectExtension>, "start step frame late ",
       "pause:True disable enable ", "disable destroy "},
      {&Listen<Tovu::E3D::Events::Mono_Extensions>, "start step frame late ", "pause:True disable enable ",
       "disable destroy "},
      {&Listen<Kestrum::Nimbo::SimWorld::MonoEventsExtensions>, "step frame late ", "pause:True disable enable ",
       "disable "},
      {&Listen<Kestrum::CodingTools::ColliderExtension>, "", "", ""},
  };
  rt::TestLoop loop;
  const auto guest = rt::New<rt::SceneObject>("guest");
  auto hear = [&](auto collision, auto collider) {
    std::string heard;
    for (const rt::Box& contact : {rt::Box(collision), rt::Box(collider)}) {
      for (const char* moment : {"enter", "stay", "exit"}) Note{&heard, moment}(contact);
    }
    return heard;
  };
  for (const auto& front : fronts) {
    SCOPED_TRACE(&front - fronts);
    std::string diary;
    const auto door = rt::New<rt::SceneObject>("door");
    front.listen(door, &diary);
    loop.Step(rt::Time::GetPhysicsStep());
    EXPECT_EQ(std::exchange(diary, {}), front.frames);
    rt::Application::SetPaused(true);
    door->SetActive(false);
    door->SetActive(true);
    EXPECT_EQ(std::exchange(diary, {}), front.states);
    rt::Application::SetPaused(false);
    diary.clear();

    auto touch = [&]<class Collisions, class Triggers>(auto collision, auto collider) {
      for (const auto& each : door->GetComponents<Collisions>())
        each->OnCollisionEnter(collision), each->OnCollisionStay(collision), each->OnCollisionExit(collision);
      for (const auto& each : door->GetComponents<Triggers>())
        each->OnTriggerEnter(collider), each->OnTriggerStay(collider), each->OnTriggerExit(collider);
      EXPECT_EQ(std::exchange(diary, {}), hear(collision, collider));
    };
    touch.template operator()<rt::CollisionReceiver, rt::TriggerReceiver>(
        rt::New<rt::Collision>(), rt::Ref<rt::Collider>(guest->GetOrAddComponent<rt::BoxCollider>()));
    touch.template operator()<rt::CollisionReceiver2D, rt::TriggerReceiver2D>(
        rt::New<rt::Collision2D>(), rt::Ref<rt::Collider2D>(guest->GetOrAddComponent<rt::BoxCollider2D>()));

    door->DestroyImmediate();
    loop.Step();
    EXPECT_EQ(diary, front.end);
  }
  rt::SceneManager::Reset();
}

}  // namespace
