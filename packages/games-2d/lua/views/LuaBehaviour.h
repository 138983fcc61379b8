#pragma once
#include "engine/assets/TextAsset.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"
#include "games-2d/framework/ILuaBehaviour.h"
#include "games-2d/lua/views/Variables.h"

namespace Kestrum::Framework::Luas {

class ILuaExtendable : public rt::Interface {
 public:
  RT_INTERFACE(ILuaExtendable)
  virtual rt::Ref<rt::LuaTable> GetLuaTable() = 0;
  virtual void Initialize() = 0;
  virtual std::string GetLuaPath() = 0;
};

// The base of components whose life a Lua class follows. The class's functions get a T. An error in one of them is
// logged, and the life goes on.
template <class T>
class TLuaBehaviour : public rt::Behaviour, public ILuaExtendable, public ILuaBehaviour {
  RT_LOCAL_OBJECT(TLuaBehaviour, rt::Behaviour, ILuaExtendable, ILuaBehaviour)
  // The table of this component; the class's own is shared by all of them.
  virtual rt::Ref<rt::LuaTable> GetScriptEnv() const { return scriptEnv; }
  virtual void SetScriptEnv(rt::Ref<rt::LuaTable> value) { scriptEnv = std::move(value); }
  rt::Ref<rt::LuaTable> GetLuaTable() override { return scriptEnv; }
  void Initialize() override {}
  std::string GetLuaPath() override { return ""; }
  std::string GetFileName() override { return ""; }
  // Ends the script's life with this component and begins a new one.
  virtual void ReSetLua(std::optional<std::string> path) {
    if (metatable) {
      if (IsActive()) OnDisabled();
      End();
    }
    isAwake = isStar = false;
    rt::Guarded([this] { OnCreated(); }, this);
    isEnableStar = true;
    if (IsActive()) OnEnabled();
  }

 protected:
  using Function = rt::Action<T>;

  // Reads the functions of the class.
  void InitFun() {
    onAwake = metatable->template Get<Function>("awake");
    onEnable = metatable->template Get<Function>("onEnable");
    onDisable = metatable->template Get<Function>("onDisable");
    onStart = metatable->template Get<Function>("start");
    onDestroy = metatable->template Get<Function>("onDestroy");
  }

  void OnCreated() override {
    if (isAwake) return;
    Initialize();
    Call(onAwake);
    isAwake = true;
  }
  void OnEnabled() override {
    Call(onEnable);
    // The class may have hidden the object again.
    if (IsActive() && std::exchange(isEnableStar, false)) OnStarted();
  }
  void OnStarted() override {
    if (isStar) return;
    Call(onStart);
    isStar = true;
  }
  void OnDisabled() override { Call(onDisable); }
  void OnDestroyed() override { End(); }

  rt::Ref<rt::LuaTable> scriptEnv;
  rt::Ref<rt::LuaTable> metatable;
  T hander{};

 private:
  // A function may bind the component anew, and so drop itself.
  void Call(Function function) {
    if (function) rt::Guarded([&] { function.CallKept(hander); }, this);
  }
  bool IsActive() const { return !IsDestroyed() && GetSceneObject()->GetActiveInHierarchy(); }
  void End() {
    Call(onDestroy);
    onAwake = onEnable = onDisable = onStart = onDestroy = nullptr;
    metatable = nullptr;
    scriptEnv = nullptr;
    hander = T{};  // the table holds this component
  }

  Function onAwake, onEnable, onDisable, onStart, onDestroy;
  bool isAwake = false;
  bool isStar = false;
  bool isEnableStar = false;  // it starts when it is enabled next
};

namespace Views {

enum class ScriptReferenceType : int32_t { TextAsset, Filename };
RT_ENUM(ScriptReferenceType, TextAsset, Filename)

// Names a script: a text of the scene's content, or a module for `require`. Only what belongs to the type is saved.
class ScriptReference : public rt::Object, public rt::ISaveCallbacks {
  RT_OBJECT(ScriptReference)
  void BeforeSave() override { Clear(); }
  void AfterLoad() override { Clear(); }
  virtual ScriptReferenceType GetType_() const { return type; }
  virtual rt::Ref<rt::TextAsset> GetText() const { return text; }
  virtual void SetFilename(std::optional<std::string> value) { filename = std::move(value); }
  virtual std::optional<std::string> GetFilename() const { return filename; }
  virtual void SetPath(std::optional<std::string> value) { path = std::move(value); }
  virtual std::optional<std::string> GetPath() const { return path; }
  virtual void Clear();

  rt::Ref<rt::TextAsset> text;
  std::optional<std::string> filename;
  std::optional<std::string> path;
  ScriptReferenceType type = ScriptReferenceType::Filename;
};

// Makes a Lua class the behaviour of a scene object.
//
//   local Card = {}                                    the module that `script` names
//   function Card.newWith(class, card) return setmetatable(card, {__index = class}) end
//   function Card.start(card) card.transform.localScale = rt.Vector3(card.size, card.size, 1) end
//   return Card
//
// Each component has a table of its own, in which the class finds sceneObject, transform, engineBehaviour, name, path
// and the authored variables, and behind them the globals. The functions awake, onEnable, start, onDisable and
// onDestroy are called where the class has them.
class LuaBehaviour : public TLuaBehaviour<rt::Ref<rt::LuaTable>> {
  RT_OBJECT(LuaBehaviour)
  // Runs the script. Without one nothing happens; one that does not return one table throws.
  void Initialize() override;
  // Takes the path as the module's name, unless there is none.
  void ReSetLua(std::optional<std::string> path) override;
  std::string GetLuaPath() override;
  std::string GetFileName() override;

  rt::Ref<ScriptReference> script;
  rt::Ref<Variables::VariableArray> variables;
  rt::Ref<Variables::KSVariableses> ksVariableses;
};

}  // namespace Views
}  // namespace Kestrum::Framework::Luas
