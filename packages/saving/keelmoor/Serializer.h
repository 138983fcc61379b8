#pragma once
#include <string_view>

#include "engine/core/Box.h"
#include "saving/keelmoor/PathBuilder.h"
#include "saving/keelmoor/Savable.h"

namespace Keelmoor {

// The state of one action of a serializer.
class SerializeContext {
 public:
  PathBuilder* Path = nullptr;
};

// Stores the nodes of a save tree under their save paths.
class Serializer : public rt::Object {
  RT_LOCAL_OBJECT(Serializer)
  // These work inside a running action, at the context's path and the segment that they are given.
  template <class T>
  void SaveObject(const rt::Ref<T>& object, SerializeContext& ctx, std::string_view propName, PathBuilder::Type type) {
    SaveObject(object, rt::TypeOf<T>(), ctx, propName, type);
  }
  virtual void SaveObject(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx,
                          std::string_view propName, PathBuilder::Type type) = 0;
  virtual void DeleteObject(SerializeContext& ctx, std::string_view propName, PathBuilder::Type type) = 0;
  // These delete everything below the path.
  virtual void DeleteAll(SerializeContext& ctx, std::string_view propName, PathBuilder::Type type) = 0;
  virtual void DeleteAll(SerializeContext& ctx) = 0;
  // These write a List or a Dictionary, which may be absent, as one record.
  virtual void SaveList(rt::Ref<rt::Object> list, SerializeContext& ctx) = 0;
  virtual void SaveArray(rt::Ref<rt::Object> array, SerializeContext& ctx) = 0;
  virtual void SaveDict(rt::Ref<rt::Object> dictionary, SerializeContext& ctx) = 0;

  // These are actions of their own, at the path that the node has at the call. They run at once or as jobs, in the
  // order of the calls, and their failures do not reach the caller.
  template <class T>
  void FreshSaveByPolicy(const rt::Ref<T>& data) {
    FreshSaveByPolicy(data, rt::TypeOf<T>());
  }
  virtual void FreshSaveByPolicy(rt::Ref<ISavable> data, const rt::Type& declared) = 0;
  virtual void FreshActionByPolicy(rt::Ref<ISavable> parent, rt::Action<SerializeContext&> action) = 0;
  virtual void FreshDeleteAllByPolicy(rt::Ref<ISavable> savable) = 0;
};

}  // namespace Keelmoor
