#include "engine/animation/Animator.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/physics/Collider2D.h"
#include "engine/physics/RigidBody2D.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/ui/events/EventData.h"
#include "foundation/union/NativeMessageReceiver.h"
#include "games-2d/events/SceneObjectExtension.h"
#include "games-2d/events/UIEventTrigger.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/ILuaBehaviour.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework {
namespace {

using App::RunningLua;
using ExtensionMethods::SceneObjectExtension;

class Script : public rt::Component, public Luas::ILuaBehaviour {
  RT_LOCAL_OBJECT(Script, rt::Component, Luas::ILuaBehaviour)
  rt::Ref<rt::LuaTable> GetLuaTable() override { return table; }
  std::string GetLuaPath() override { return path; }
  std::string GetFileName() override { return file; }
  rt::Ref<rt::LuaTable> table;
  std::string path, file;
};

struct LuaTest : testing::Test {
  LuaTest() { RunningLua::LuaEnvInstance = lua; }
  ~LuaTest() override {
    lua->Dispose();
    rt::SceneManager::Reset();
  }
  std::string Run(std::string_view text) {
    std::vector<std::string> texts;
    for (const rt::Box& result : lua->DoString(text)) texts.push_back(result.ToString());
    return rt::Join(" ", texts);
  }
  void AddScript(const rt::Ref<rt::SceneObject>& object, const char* name, const char* path, const char* file) {
    auto script = object->AddComponent<Script>();
    script->table = lua->NewTable();
    script->table->Set("name", name);
    script->path = path;
    script->file = file;
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<rt::LuaEnvironment> lua = rt::New<rt::LuaEnvironment>();
};

TEST_F(LuaTest, FindsTheScriptsOfObjects) {
  const auto top = rt::New<rt::SceneObject>("top"), child = rt::New<rt::SceneObject>("child");
  child->GetTransform()->SetParent(top->GetTransform());
  top->AddComponent<Script>();
  AddScript(top, "A", "Scripts/Player.lua", "");
  AddScript(top, "B", "", "MainGame.Enemy");
  AddScript(child, "C", "x/Player.lua", "");
  EXPECT_EQ(Run(R"(
    local top, child = rt.SceneObject.Find('top'), rt.SceneObject.Find('/top/child')
    local found = ''
    local function add(tables) for _, each in pairs(tables) do found = found .. each.name end found = found .. ' ' end
    add(top:GetLuaTables())
    add(top:GetLuaTablesInChildren('Player', true))
    add(top:GetLuaTablesInChildren('Player'))
    add(child.transform:GetLuaTablesInParent('Player'))
    return top:GetLuaTable().name, top:GetLuaTable('Enemy').name, child:GetLuaTable('Enemy') == nil,
      child.transform:GetLuaTableInParent('MainGame.Enemy').name, found)"),
            "A B True B AB AC AC CA ");
}

TEST_F(LuaTest, KeepsDataForAnything) {
  EXPECT_EQ(Run(R"(
    local thing = rt.SceneObject('thing')
    thing:GetLuaData().score = 5
    local data = Kestrum.Framework.ExtensionMethods.SceneObjectExtension
    data.GetLuaData('word').n = 1
    rt.EngineObject.DestroyImmediate(thing)
    kept = thing
    return thing:HasLuaData(), thing:IsNull(), thing:GetLuaData().score, data.HasLuaData('wor'),
      data.GetLuaData('word').n)"),
            "True True 5 False 1");
  EXPECT_EQ(Run("Kestrum.Framework.ExtensionMethods.SceneObjectExtension.DeleteDieLuaData() return kept:HasLuaData()"),
            "False");
  EXPECT_TRUE(SceneObjectExtension::HasLuaData("word"));
  SceneObjectExtension::DeleteLuaData("word");
  EXPECT_FALSE(SceneObjectExtension::HasLuaData("word"));

  // The environment may be gone before the tables are.
  Run("kept:GetLuaData()");
  SceneObjectExtension::GetLuaData(5);
  lua->Dispose();
  RunningLua::LuaEnvInstance = nullptr;
  SceneObjectExtension::DeleteAllLuaData();
  EXPECT_FALSE(SceneObjectExtension::HasLuaData(5));
  EXPECT_THROW(SceneObjectExtension::GetLuaData(5), rt::InvalidOperationException);
}

TEST_F(LuaTest, ScriptsUseTheExtensions) {
  EXPECT_EQ(Run(R"(
    local a, b = rt.SceneObject('a'), rt.SceneObject('b')
    b.transform:SetParent(a.transform)
    b.transform:SetXY(1, 2)
    b.transform:SetXY(rt.Vector2(3, 4))
    b.transform:SetLocalZ(5)
    Kestrum.Framework.ExtensionMethods.TransformExtension.SetY(b.transform, 9)
    a.transform:SetXY(b.transform.position)
    a.transform:SetChildrenLayer(nil, 5)
    local access = Kestrum.Framework.ExtensionMethods.AccessExtensions
    return b.transform:GetPath(), b.transform.position.x, b.transform.position.y, b.transform.position.z,
      access.GetPropertyValue(b.transform, 'sceneObject').layer, access.GetFieldValue(b, 'nothing') == nil,
      access.InvokeConstructor(rt.SceneObject, nil, nil).name, access.Invoke(b, 'Fly'),
      access.Invoke(b.transform, 'GetRoot').name,
      access.GetMethod(b, 'GetInstanceID'):Invoke(b) == b:GetInstanceID())"),
            "a/b 6 18 5 5 True New SceneObject  a True");
  // What a class keeps from scripts stays out of reach.
  EXPECT_EQ(Run(R"(
    local access = Kestrum.Framework.ExtensionMethods.AccessExtensions
    local host = Kestrum.Modules.Native.NativeProtocol()
    return pcall(access.Invoke, host, 'OpenProtocol', {'kestrum://file/unZip?{}'}),
      pcall(access.GetMethod, host, 'OpenProtocol'), (pcall(access.Invoke, host, 'IsKSPackage', {})))"),
            "False False True");
  // A ball falls on the ground, and the script hears of it until it no longer listens.
  auto add = [](const char* name, float y) {
    auto object = rt::New<rt::SceneObject>(name);
    object->GetTransform()->SetPosition({0, y, 0});
    object->AddComponent<rt::BoxCollider2D>();
    return object;
  };
  add("ground", 0);
  const auto ball = add("ball", 1.2f);
  ball->AddComponent<rt::RigidBody2D>();
  Run(R"(
    local ball = rt.SceneObject.Find('ball')
    hits = ''
    local function hit(collision)
      hits = hits .. collision.object.name
      ball:UnHandleOnCollisionStay2DEvent(hit)
    end
    ball:HandleOnCollisionStay2DEvent(hit))");
  loop.Pass(1);
  EXPECT_EQ(Run("return hits"), "ground");
}

// Neither a script nor what its content says by name: an order to load a game could run any code.
TEST_F(LuaTest, NoGameSpeaksForTheHostApp) {
  const auto bridge = rt::New<rt::SceneObject>("bridge");
  const auto receiver = bridge->AddComponent<Zaziv::NativeMessageReceiver>();
  int heard = 0;
  receiver->AddHandler("Order", std::nullopt, [&](const Zaziv::NativeMessage&) { ++heard; });
  const std::string order = R"({"actionType":"Order","action":"x"})";
  receiver->E3D_NCI(order);
  EXPECT_EQ(heard, 1);

  EXPECT_EQ(Run(R"(
    local access = Kestrum.Framework.ExtensionMethods.AccessExtensions
    local receiver = rt.SceneObject.Find('bridge'):GetComponents(rt.Behaviour)[0]
    return receiver ~= nil, (pcall(access.Invoke, receiver, 'E3D_NCI', {'{}'})),
      (pcall(access.GetMethod, receiver, 'E3D_NCI')))"),
            "True False False");
  const auto event = rt::New<rt::AuthoredEvent<>>();
  event->calls = {{.target = receiver, .method = "E3D_NCI", .argument = order}};
  event->Invoke();
  bridge->SendMessage("E3D_NCI", order);
  const auto animator = bridge->AddComponent<rt::Animator>();
  const auto clip = rt::New<rt::AnimationClip>();
  clip->length = 1;
  clip->AddEvent({0.1f, "E3D_NCI", order});
  animator->controller = rt::New<rt::AnimatorController>();
  animator->controller->states = {{"speak", clip}};
  loop.Pass(0.5);
  EXPECT_EQ(heard, 1);
}

TEST_F(LuaTest, ScriptsListenToUIEvents) {
  EXPECT_EQ(Run(R"(
    local events = Kestrum.Framework.Events
    local trigger = events.UIEventTrigger.Get(rt.SceneObject('card'))
    local seen = ''
    local function down(go, data) seen = seen .. go.name .. tostring(trigger.touchLock) end
    trigger.onDown:Add(down)
    trigger:OnPointerDown(nil)
    trigger.onDown:Remove(down)
    trigger:OnPointerDown(nil)
    trigger.PassType = events.PassEventType.Hierarchy
    return seen, trigger.PassType, events.UIEventTrigger.Get(nil) == nil)"),
            "cardtrue 2 True");
  const auto finger = rt::New<rt::PointerEventData>(nullptr);
  finger->position = {3, 4};
  const auto heard = lua->DoString(R"(
    local trigger = Kestrum.Framework.Events.UIEventTrigger.Get(rt.SceneObject('piece'))
    local place
    trigger.onDrag:Add(function(go, data) place = data.position end)
    trigger:OnDrag(...)
    return place)",
                                   "test", nullptr, {rt::Box(finger)});
  EXPECT_EQ(heard.at(0), rt::Box(finger->position));

  // One that is gone lets go of the functions that hold it.
  const rt::WeakRef gone = Events::UIEventTrigger::Get(rt::New<rt::SceneObject>("gone"));
  lua->DoString("local trigger = ... trigger.onClick:Add(function() return trigger end)", "test", nullptr,
                {gone.Lock()});
  rt::DestroyImmediate(gone.Lock()->GetSceneObject());
  for (int i = 0; i < 2; ++i) lua->CollectGarbage();
  EXPECT_FALSE(gone.IsAlive());
}

}  // namespace
}  // namespace Kestrum::Framework
