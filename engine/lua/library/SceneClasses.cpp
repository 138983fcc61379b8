// Scenes, objects, components, content and time, as scripts see them.
#include "engine/assets/AssetsByKey.h"
#include "engine/assets/Resources.h"
#include "engine/assets/SceneHandle.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/TypeRef.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/files/AppFolders.h"
#include "engine/lua/LuaExport.h"
#include "engine/math/Random.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/tasks/Waits.h"

namespace rt {
namespace {

using Flag = std::optional<bool>;  // false when it is left out

// A script's nil arrives as an empty TypeRef, because Read accepts it, so a forgotten or misspelt
// class is caught here, before the engine is asked for a component or an asset of no type.
const Type& Need(TypeRef type) {
  if (!type.Get()) throw ArgumentNullException("type");
  return *type.Get();
}
// Component's searches below go through its object. A component that is on none raises an error
// the script can understand, instead of a call through an empty reference.
const Ref<SceneObject>& ObjectOf(Component& component) {
  if (!component.GetSceneObject()) throw InvalidOperationException("the component is on no object");
  return component.GetSceneObject();
}

}  // namespace

// In these lists Self is the class being described. An RT_EXTENSION takes the object as its first
// parameter, while an RT_FUNCTION gets nothing but its arguments.
RT_LUA(rt::Object, RT_EXTENSION(IsDestroyed, [](Self& self) { return self.IsDestroyed(); }),
       RT_EXTENSION(ToString, [](Self& self) { return self.ToString(); }));
RT_LUA_ENUM(rt::HideFlags);
// As gives the name that scripts use, here in lower case like a field. Destroy is listed twice
// because a lambda has a fixed number of parameters, so the call without a delay needs an entry of
// its own.
RT_LUA(rt::EngineObject, RT_PROPERTY(Name).As("name"), RT_METHOD(GetInstanceID),
       RT_FUNCTION(Destroy, [](Ref<EngineObject> object) { Destroy(object); }),
       RT_FUNCTION(Destroy, [](Ref<EngineObject> object, double delay) { Destroy(object, delay); }),
       RT_FUNCTION(DestroyImmediate, [](Ref<EngineObject> object) { DestroyImmediate(object); }));
// Lua has no template arguments, so the class of a component is passed as a value and goes through
// Need. The overloads of Copy differ in their number of arguments: one, two or four. In the longer
// ones nil is accepted for the parent and arrives as an empty reference.
RT_LUA(rt::SceneObject, RT_CONSTRUCTOR(std::string), RT_CONSTRUCTOR(), RT_GETTER(Scene).As("scene"),
       RT_EXTENSION(AddComponent, [](Self& self, TypeRef type) { return self.AddComponent(Need(type)); }),
       RT_EXTENSION(GetComponent, [](Self& self, TypeRef type) { return self.GetComponent(Need(type)); }),
       RT_EXTENSION(GetComponents, [](Self& self, TypeRef type) { return self.GetComponents(Need(type)); }),
       RT_EXTENSION(GetComponentInChildren,
                    [](Self& self, TypeRef type, Flag all) {
                      // Flag is an optional, so both nil and an argument left out count as false,
                      // and scripts may call this with the class alone.
                      return self.GetComponentInChildren(Need(type), all.value_or(false));
                    }),
       RT_EXTENSION(GetComponentsInChildren,
                    [](Self& self, TypeRef type, Flag all) {
                      return self.GetComponentsInChildren(Need(type), all.value_or(false));
                    }),
       RT_EXTENSION(GetComponentInParent,
                    [](Self& self, TypeRef type, Flag all) {
                      return self.GetComponentInParent(Need(type), all.value_or(false));
                    }),
       RT_FUNCTION(Find, [](std::string nameOrPath) { return SceneObject::Find(nameOrPath); }),
       RT_FUNCTION(Copy, [](Ref<SceneObject> original) { return Copy(original); }),
       RT_FUNCTION(Copy, [](Ref<SceneObject> original, Ref<Transform> parent) { return Copy(original, parent); }),
       RT_FUNCTION(Copy, [](Ref<SceneObject> original, Vector3 position, Quaternion rotation, Ref<Transform> parent) {
         // A point of the plane can stand for the position where arguments are not read strictly;
         // it gets depth 0 in LuaState::Read.
         return Copy(original, position, rotation, parent);
       }));
// Offers the searches of SceneObject on a component as well, so a script need not fetch the object
// first. A new search on SceneObject needs its counterpart here, and it should go through ObjectOf
// like the others.
RT_LUA(rt::Component, RT_GETTER(SceneObject).As("sceneObject"), RT_GETTER(Transform).As("transform"),
       RT_METHOD(IsActiveAndEnabled),
       RT_EXTENSION(GetComponent, [](Self& self, TypeRef type) { return ObjectOf(self)->GetComponent(Need(type)); }),
       RT_EXTENSION(GetComponents, [](Self& self, TypeRef type) { return ObjectOf(self)->GetComponents(Need(type)); }),
       RT_EXTENSION(GetComponentInChildren,
                    [](Self& self, TypeRef type, Flag all) {
                      // ObjectOf and Need may both throw, and C++ leaves open which of them runs
                      // first, so a component on no object that is asked for no class may report
                      // either error.
                      return ObjectOf(self)->GetComponentInChildren(Need(type), all.value_or(false));
                    }),
       RT_EXTENSION(GetComponentsInChildren,
                    [](Self& self, TypeRef type, Flag all) {
                      return ObjectOf(self)->GetComponentsInChildren(Need(type), all.value_or(false));
                    }),
       RT_EXTENSION(GetComponentInParent, [](Self& self, TypeRef type, Flag all) {
         return ObjectOf(self)->GetComponentInParent(Need(type), all.value_or(false));
       }));
// A Lua function given as call becomes an Action<> in LuaState::Read, and nil becomes an empty
// one, which is passed on to the behaviour as it is. The order is delay first, then interval.
RT_LUA(rt::Behaviour,
       RT_EXTENSION(CallLater, [](Self& self, Action<> call, double delay) { self.CallLater(call, delay); }),
       RT_EXTENSION(CallRepeatedly, [](Self& self, Action<> call, double delay,
                                       double interval) { self.CallRepeatedly(call, delay, interval); }),
       RT_EXTENSION(CancelCalls, [](Self& self, Action<> call) { self.CancelCalls(call); }), RT_METHOD(CancelAllCalls));
RT_LUA_ENUM(rt::Space);
// RT_METHOD takes a method as it is declared; RT_CALL names the argument types of one way to call
// it, which is needed for overloads and for calls that leave arguments out. So SetParent appears
// with its full list and again with the parent alone. Enumerations are plain numbers in Lua: a
// whole number that is a value of Space fits both Rotate with a Space and Rotate with a float.
RT_LUA(rt::Transform, RT_METHOD(GetRoot), RT_METHOD(GetChild), RT_METHOD(GetChildren), RT_METHOD(DetachChildren),
       RT_METHOD(IsChildOf), RT_METHOD(GetSiblingIndex), RT_METHOD(SetSiblingIndex), RT_METHOD(SetAsFirstSibling),
       RT_METHOD(SetAsLastSibling), RT_METHOD(SetPositionAndRotation), RT_METHOD(TransformPoint),
       RT_METHOD(InverseTransformPoint), RT_METHOD(TransformDirection), RT_METHOD(InverseTransformDirection),
       RT_METHOD(RotateAround), RT_METHOD(SetParent), RT_CALL(SetParent, Ref<Transform>), RT_CALL(Translate, Vector3),
       RT_CALL(Translate, Vector3, Space), RT_CALL(Rotate, Vector3), RT_CALL(Rotate, Vector3, Space),
       RT_CALL(Rotate, Vector3, float), RT_CALL(Rotate, Vector3, float, Space), RT_CALL(LookAt, Vector3),
       RT_CALL(LookAt, Ref<Transform>),
       RT_EXTENSION(Find, [](Self& self, std::string path) { return self.Find(path); }));

RT_LUA_ENUM(rt::LoadSceneMode);
RT_LUA(rt::Scene, RT_METHOD(GetRootObjects));
// These are functions without an object, so Self:: calls the static ones. Loading is listed with
// and without a mode, so that a script which leaves it out gets the engine's default rather than
// one repeated here. The searches for components need a class, and count a flag left out as false.
RT_LUA_FUNCTIONS(
    rt::SceneManager, RT_LUA_STATIC_EVENT(SceneLoaded), RT_LUA_STATIC_EVENT(SceneUnloaded),
    RT_LUA_STATIC_EVENT(ActiveSceneChanged), RT_METHOD(GetActiveScene), RT_METHOD(SetActiveScene), RT_METHOD(GetScenes),
    RT_METHOD(KeepAcrossLoads), RT_METHOD(UnloadSceneAsync),
    RT_FUNCTION(GetSceneByName, [](std::string name) { return Self::GetSceneByName(name); }),
    RT_FUNCTION(LoadScene, [](std::string name) { return Self::LoadScene(name); }),
    RT_FUNCTION(LoadScene, [](std::string name, LoadSceneMode mode) { return Self::LoadScene(name, mode); }),
    RT_FUNCTION(LoadSceneAsync, [](std::string name) { return Self::LoadSceneAsync(name); }),
    RT_FUNCTION(LoadSceneAsync, [](std::string name, LoadSceneMode mode) { return Self::LoadSceneAsync(name, mode); }),
    RT_FUNCTION(FindComponent,
                [](TypeRef type, Flag all) { return Self::FindComponent(Need(type), all.value_or(false)); }),
    RT_FUNCTION(FindComponents,
                [](TypeRef type, Flag all) { return Self::FindComponents(Need(type), all.value_or(false)); }));

RT_LUA(rt::TextAsset, RT_GETTER(Text).As("text"), RT_GETTER(Bytes).As("bytes"));
RT_LUA_ENUM(rt::AssetStatus);
RT_LUA(rt::AssetHandle);
// Without As the getter keeps its name, so scripts write Scene here but scene on a SceneObject.
RT_LUA(rt::SceneHandle, RT_GETTER(Scene), RT_METHOD(Activate), RT_METHOD(Unload));
RT_LUA(rt::AssetList);
RT_LUA_ENUM(rt::MergeMode);
// The class is required: nil for it throws in Need before anything is loaded.
RT_LUA_FUNCTIONS(rt::Resources,
                 RT_FUNCTION(Load, [](std::string path, TypeRef type) { return Self::Load(path, Need(type)); }));

RT_LUA(rt::AsyncOperation);
RT_LUA(rt::WaitForSeconds, RT_CONSTRUCTOR(float));
RT_LUA(rt::WaitForRealSeconds, RT_CONSTRUCTOR(float));
RT_LUA(rt::WaitForEndOfFrame, RT_CONSTRUCTOR());
// The condition is a Lua function, turned into a delegate by LuaState::Read. nil passes there too
// and reaches the constructor as an empty delegate.
RT_LUA(rt::WaitUntil, RT_CONSTRUCTOR(Delegate<bool()>));
RT_LUA_FUNCTIONS(rt::Time, RT_METHOD(GetDeltaTime), RT_METHOD(GetUnscaledDeltaTime), RT_METHOD(GetTime),
                 RT_METHOD(GetUnscaledTime), RT_METHOD(GetRealTime), RT_METHOD(GetFrameCount), RT_METHOD(GetTimeScale),
                 RT_METHOD(SetTimeScale));

RT_LUA_ENUM(rt::TouchPhase);
RT_LUA_ENUM(rt::KeyCode);
// A touch is handed out one part at a time, by functions that ask GetTouch anew. The index goes
// through unchanged, with no shift for Lua's habit of counting from 1.
RT_LUA_FUNCTIONS(rt::Input, RT_METHOD(GetTouchCount), RT_METHOD(GetMousePosition), RT_METHOD(GetMouseButton),
                 RT_METHOD(GetMouseButtonDown), RT_METHOD(GetMouseButtonUp), RT_METHOD(GetKey), RT_METHOD(GetKeyDown),
                 RT_METHOD(GetKeyUp),
                 RT_FUNCTION(GetTouchPosition, [](int index) { return Self::GetTouch(index).position; }),
                 RT_FUNCTION(GetTouchPhase, [](int index) { return Self::GetTouch(index).phase; }),
                 RT_FUNCTION(GetTouchFinger, [](int index) { return Self::GetTouch(index).fingerId; }));
// Asks Get() at each call instead of keeping the numbers, so a change of the screen shows at the
// next call.
RT_LUA_FUNCTIONS(rt::Screen, RT_FUNCTION(GetWidth, [] { return Self::Get().width; }),
                 RT_FUNCTION(GetHeight, [] { return Self::Get().height; }),
                 RT_FUNCTION(GetSafeArea, [] { return Self::Get().GetSafeArea(); }));
RT_LUA_ENUM(rt::SystemLanguage);
RT_LUA_ENUM(rt::Platform);
// Where scripts may write.
RT_LUA_FUNCTIONS(rt::AppFolders, RT_METHOD(GetPersistentData), RT_METHOD(GetTemporaryCache));
// The platform reaches scripts as a number, as enumerations do, to be compared with the values of
// rt::Platform exported above.
RT_LUA_FUNCTIONS(rt::Application, RT_FUNCTION(GetPlatform, [] { return Self::Get().platform; }),
                 RT_FUNCTION(GetVersion, [] { return Self::Get().version; }), RT_LUA_STATIC_EVENT(onPause),
                 RT_LUA_STATIC_EVENT(onFocus));
// The casts choose between the overloads of Range, whose bare name would be ambiguous. A fraction
// such as 1.5 fits just the one with floats. Whole floats such as 1.0 fit the one with integers
// too, unless arguments are read strictly, and integers fit both.
RT_LUA_FUNCTIONS(rt::Random, RT_METHOD(GetValue), RT_FUNCTION(Range, static_cast<int (*)(int, int)>(&Self::Range)),
                 RT_FUNCTION(Range, static_cast<float (*)(float, float)>(&Self::Range)));

}  // namespace rt
