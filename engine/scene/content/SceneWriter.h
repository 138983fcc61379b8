#pragma once
#include <map>
#include <span>
#include <unordered_map>

#include "engine/scene/SceneObject.h"
#include "engine/scene/content/AssetResolver.h"

namespace rt {

// Writes objects and data assets in the form that ContentText describes. Values that a fresh object has anyway are left
// out. BeforeSave is called on everything that has it.
class SceneWriter {
 public:
  explicit SceneWriter(const Ref<AssetResolver>& assets) : _assets(assets) {}
  std::string WriteObjects(std::span<const Ref<SceneObject>> roots);
  std::string WriteAsset(EngineObject& asset);

 private:
  using Values = std::map<std::string, std::string>;  // by field

  void WriteObject(SceneObject& object, int indent);
  void WriteComponent(Component& component, int indent);
  void WriteFields(const Type& type, const void* self, int indent, const Values* usual);
  void WriteValue(const Type& type, const void* value, int indent, bool byReference);
  void WritePlain(const Type& type, const void* value);
  void WriteReference(EngineObject* target);
  void WriteOwned(const Type& type, Object* object, int indent, bool byReference);
  void WriteLabel(Object* object);
  void NewLine(int indent);
  const Values& GetUsualValues(const Type& type);
  template <class F>
  std::string Twice(F write);

  Ref<AssetResolver> _assets;
  std::string _text;
  std::unordered_map<const Object*, int> _labels;  // of what is referred to, found in a first pass; 0: not numbered yet
  int _lastLabel = 0;
  std::unordered_map<const Object*, bool> _own;  // everything that is written; true: its callback has run
  std::unordered_map<const Type*, Values> _usual;
  bool _isFirstPass = false;
};

}  // namespace rt
