#pragma once
#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"

// Presets: named states of an object, kept in a component on it. Snapshots.h has the kinds.
//
//   Kestrum.Nimbo.InformationSave.Position
//     _list: [{desc: home position: (0 0 0)} {desc: away position: (4 0 0)}]
//
//   PositionExtension::SetPosition(transform, "away");
namespace Kestrum::Nimbo::InformationSave {

class InformationBase : public rt::Object {
  RT_OBJECT(InformationBase)
  std::string desc = "初始";  // the preset's name; the first of a name is the one that is found

  // These copy between the described fields of the record, in their order, and the object's properties. Both throw
  // NullReferenceException for an object that lacks the component of a property.
  virtual void Capture(const rt::Ref<rt::SceneObject>& object);
  virtual void Apply(const rt::Ref<rt::SceneObject>& object);
};

class CustomEditorBase : public rt::Behaviour {
  RT_OBJECT(CustomEditorBase)
  // A hook for authoring tools.
  virtual void Draw() {}
};

// The presets of one kind. An index outside the list throws ArgumentOutOfRangeException; an unknown name does nothing.
template <class T>
class AbstractInformation : public CustomEditorBase {
 public:
  using Information = T;
  std::vector<rt::Ref<T>> _list;

  // Appends a preset of the present state.
  virtual void Add() {
    rt::Ref<T> record = rt::New<T>();
    record->Capture(GetSceneObject());
    _list.push_back(record);
  }
  virtual void Save(int index) { At(index)->Capture(GetSceneObject()); }
  virtual void Switch(int index) { At(index)->Apply(GetSceneObject()); }
  virtual void Delete(int index) {
    At(index);
    _list.erase(_list.begin() + index);
  }
  virtual void Set(const std::string& desc) {
    if (int index = IndexOf(desc); index >= 0) Switch(index);
  }
  virtual void Save(const std::string& desc) {
    if (int index = IndexOf(desc); index >= 0) Save(index);
  }
  // Returns the record itself, not a copy; none for an unknown name.
  rt::Ref<T> Find(const std::string& desc) const {
    const int index = IndexOf(desc);
    return index >= 0 ? _list[index] : nullptr;
  }

  RT_TEMPLATE_OBJECT(AbstractInformation, RT_BASES(CustomEditorBase), RT_FIELD(_list), RT_METHOD(Set),
                     RT_METHOD(Switch))

 private:
  rt::Ref<T> At(int index) const {
    if (index < 0 || index >= std::ssize(_list)) throw rt::ArgumentOutOfRangeException("index");
    return _list[index];
  }
  int IndexOf(const std::string& desc) const {
    auto found = std::ranges::find_if(_list, [&](const rt::Ref<T>& each) { return each && each->desc == desc; });
    return found != _list.end() ? int(found - _list.begin()) : -1;
  }
};

}  // namespace Kestrum::Nimbo::InformationSave
