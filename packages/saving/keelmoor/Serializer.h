#pragma once
#include <functional>

#include "saving/keelmoor/AsyncIO.h"
#include "saving/keelmoor/PathBuilder.h"
#include "saving/keelmoor/Savable.h"

namespace Keelmoor {

using rt::Exception;
RT_EXCEPTION(KeelmoorSerializeException, Exception);

// Mind the names: with Async the by-policy operations run at once, with Sync they are queued.
enum class SavePolicy : int32_t { Async = 0, Sync = 1 };

// The state of one action of a serializer.
class SerializeContext {
 public:
  virtual ~SerializeContext() = default;
  PathBuilder* Path = nullptr;
  bool UniqueLocked = false;
};

// Stores the nodes of a save tree under their save paths. A derived class supplies the storage.
class Serializer : public rt::Object {
  RT_LOCAL_OBJECT(Serializer)
  using Work = rt::Action<SerializeContext&>;
  using Node = rt::Ref<ISavable>;

  virtual rt::Ref<AsyncIO> GetAsyncIO() = 0;
  SavePolicy GetSavePolicy() const { return _savePolicy; }
  void SetSavePolicy(SavePolicy policy) { _savePolicy = policy; }
  // True has by-policy operations run at once.
  virtual bool CheckUseAsync() { return _savePolicy == SavePolicy::Async; }
  virtual void Dispose() {}

  // These work inside a running action, at the context's path and the segment that they are given.
  template <class T>
  void SaveObject(const rt::Ref<T>& object, SerializeContext& ctx, std::string_view propName, PathBuilder::Type type) {
    SaveObject(object, rt::TypeOf<T>(), ctx, propName, type);
  }
  // An absent value deletes the record.
  void SaveObject(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx, std::string_view propName,
                  PathBuilder::Type type);
  // Returns an empty box where nothing is stored.
  rt::Box ReadObject(const rt::Type& declared, SerializeContext& ctx, std::string_view propName,
                     PathBuilder::Type type);
  void DeleteObject(SerializeContext& ctx, std::string_view propName, PathBuilder::Type type);
  // These delete everything below the path.
  void DeleteAll(SerializeContext& ctx, std::string_view propName, PathBuilder::Type type);
  void DeleteAll(SerializeContext& ctx);
  // These write a List or a Dictionary, which may be absent, as one record.
  virtual void SaveList(rt::Ref<rt::Object> list, SerializeContext& ctx) = 0;
  virtual void SaveArray(rt::Ref<rt::Object> array, SerializeContext& ctx) = 0;
  virtual void SaveDict(rt::Ref<rt::Object> dictionary, SerializeContext& ctx) = 0;

  // These are actions of their own, at the path that the node has at the call. A Sync form first drains the queue, and
  // fails inside another one. A ByPolicy form runs at once or as a job, and its failures are only logged.
  void FreshSaveSync(Node data, const rt::Type& declared) { RunSync(Saving(data, declared)); }
  rt::Task<> FreshSaveAsync(Node data, const rt::Type& declared, rt::CancelToken token = {}) {
    return RunAsync([&] { return Saving(data, declared); }, token);
  }
  template <class T>
  void FreshSaveByPolicy(const rt::Ref<T>& data) {
    FreshSaveByPolicy(data, rt::TypeOf<T>());
  }
  void FreshSaveByPolicy(Node data, const rt::Type& declared) {
    RunByPolicy([&] { return Saving(data, declared); });
  }

  rt::Box FreshReadSync(std::string_view kmid, const rt::Type& declared) { return RunSync(Reading(kmid, declared)); }
  rt::Task<rt::Box> FreshReadAsync(std::string_view kmid, const rt::Type& declared, rt::CancelToken token = {}) {
    return RunAsync([&] { return Reading(kmid, declared); }, token);
  }

  // Queued actions are never merged.
  void FreshActionSync(Node parent, Work action) { RunSync(Acting(parent, action)); }
  rt::Task<> FreshActionAsync(Node parent, Work action, rt::CancelToken token = {}) {
    return RunAsync([&] { return Acting(parent, action); }, token);
  }
  void FreshActionByPolicy(Node parent, Work action) {
    RunByPolicy([&] { return Acting(parent, action); });
  }

  void FreshDeleteAllSync(Node savable) { RunSync(DeletingAll(savable)); }
  rt::Task<> FreshDeleteAllAsync(Node savable, rt::CancelToken token = {}) {
    return RunAsync([&] { return DeletingAll(savable); }, token);
  }
  void FreshDeleteAllByPolicy(Node savable) {
    RunByPolicy([&] { return DeletingAll(savable); });
  }

  // Saves one property alone, below its owner's path.
  void FreshSaveByPolicy(Node parent, std::string_view propName, rt::Box value, const rt::Type& declared,
                         PathBuilder::Type type);

 protected:
  // These surround each action, on the thread that runs it.
  virtual std::unique_ptr<SerializeContext> CreateContext() { return std::make_unique<SerializeContext>(); }
  virtual void OnGetContext(SerializeContext& ctx, bool withUniqueLock) {}
  virtual void OnReturnContext(SerializeContext& ctx) {}

  // The storage works at the context's path. A read gives an empty box where nothing is stored.
  virtual void DoSaveObjectImpl(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx) = 0;
  virtual rt::Box DoReadImpl(const rt::Type& declared, SerializeContext& ctx, int& order) = 0;
  virtual void DoDelete(SerializeContext& ctx) = 0;
  virtual void DoDeleteAll(SerializeContext& ctx) = 0;

  // These throw a KeelmoorSerializeException that names the hook and the path.
  virtual void DefaultOnActionFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnSaveObjectFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnDeleteFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnDeleteAllFailed(SerializeContext& ctx, std::exception_ptr error);

  // The storage, with the value's own hooks around it.
  void DoSaveObject(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx);
  rt::Box DoRead(const rt::Type& declared, SerializeContext& ctx, int& order);

 private:
  struct Operation {
    std::string kind;
    PathBuilder path;
    rt::Box subject;
    std::function<rt::Box(SerializeContext&)> work;
  };
  Operation Saving(Node data, const rt::Type& declared);
  Operation Reading(std::string_view kmid, const rt::Type& declared);
  Operation Acting(Node parent, Work action);
  Operation DeletingAll(Node savable);
  rt::Box Run(Operation operation, bool withUniqueLock);
  rt::Box RunSync(Operation operation);
  rt::Task<rt::Box> RunAsync(const std::function<Operation()>& make, rt::CancelToken token);
  void RunByPolicy(const std::function<Operation()>& make);
  void DeleteRecord(SerializeContext& ctx);

  SavePolicy _savePolicy = SavePolicy::Sync;
  std::atomic<bool> _pathBuilderLocker{false};
};

}  // namespace Keelmoor
