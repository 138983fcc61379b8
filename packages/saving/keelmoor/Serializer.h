#pragma once
#include <functional>

#include "saving/keelmoor/AsyncIO.h"
#include "saving/keelmoor/IdGenerator.h"
#include "saving/keelmoor/KmIdConverter.h"
#include "saving/keelmoor/ObjectPool.h"
#include "saving/keelmoor/SerializeContext.h"
#include "saving/keelmoor/SharedCollections.h"

namespace Keelmoor {

using rt::Exception;
RT_EXCEPTION(KeelmoorSerializeException, Exception);
// What is stored is not what was written. Whoever reads stored bytes throws it for whatever they lead to, and nobody else
// does, so that no other error can pass for a damaged save.
RT_EXCEPTION(DamagedSaveException, Exception);

// Whether the by-policy operations are queued or run at once.
enum class SavePolicy : int32_t { Async = 0, Sync = 1 };

// A value and the type that it is written as: that of the variable, unless one is named, as in `{child, type}`. What
// is written as an interface must be read as that interface.
struct SavedValue {
  template <class T>
  SavedValue(const T& value) : SavedValue(value, rt::TypeOf<std::remove_pointer_t<T>>()) {}
  SavedValue(rt::Box value, const rt::Type& declared) : value(std::move(value)), declared(&Unwrap(declared)) {}
  // Returns what a Ref or an optional holds, and any other type itself.
  static const rt::Type& Unwrap(const rt::Type& type);

  rt::Box value;
  const rt::Type* declared;
};

// A record in a store.
struct StoredPlace {
  rt::WeakRef<Serializer> store;
  std::string path;
};

// Stores the nodes of a save tree under their save paths. A derived class supplies the storage.
class Serializer : public rt::Object, public virtual rt::IDisposable {
  RT_LOCAL_OBJECT(Serializer, rt::IDisposable)
  using Work = rt::Action<SerializeContext&>;
  using OnFail = rt::Action<SerializeContext&, std::exception_ptr>;
  using Node = rt::Ref<ISavable>;
  using Segment = PathBuilder::Type;

  // Returns the same queue every time.
  virtual rt::Ref<AsyncIO> GetAsyncIO() = 0;
  SavePolicy GetSavePolicy() const { return _savePolicy; }
  void SetSavePolicy(SavePolicy policy) { _savePolicy = policy; }
  bool RunsAtOnce() const { return _savePolicy == SavePolicy::Sync; }
  // Returns the default one while none is set.
  virtual rt::Ref<IIdGenerator> GetIdGenerator();
  virtual void SetIdGenerator(rt::Ref<IIdGenerator> generator) { _idGen = std::move(generator); }
  void Dispose() override {}

  // Makes an object; a savable one gets a new id.
  template <class T>
  rt::Ref<T> CreateData() {
    rt::Ref<T> data = rt::New<T>();
    if constexpr (std::derived_from<T, ISavable>) data->SetKmId(GetIdGenerator()->GetId());
    return data;
  }

  // ---- Inside a running action. These work at the context's path and the id or name that they are given.

  void Save(const SavedValue& savable, SerializeContext& ctx, Segment type);
  // In these two, an absent value deletes the record.
  void Save(Node parent, SerializeContext& ctx, std::string_view propName, const SavedValue& data, Segment type);
  void SaveObject(const SavedValue& obj, SerializeContext& ctx, std::string_view propName, Segment type);
  // These write a List or a Dictionary, which may be absent, as one record at the context's path.
  virtual void SaveList(rt::Ref<rt::Object> list, SerializeContext& ctx) = 0;
  virtual void SaveArray(rt::Ref<rt::Object> array, SerializeContext& ctx) = 0;
  virtual void SaveDict(rt::Ref<rt::Object> dictionary, SerializeContext& ctx) = 0;

  void Delete(Node data, SerializeContext& ctx, Segment type);
  void DeleteObject(SerializeContext& ctx, std::string_view propName, Segment type);
  // These delete everything below the path.
  void DeleteAll(Node savable, SerializeContext& ctx, Segment type);
  void DeleteAll(SerializeContext& ctx, std::string_view propName, Segment type);
  void DeleteAll(SerializeContext& ctx);
  void UpdateOrder(Node data, SerializeContext& ctx, int order);

  bool Has(Node data, SerializeContext& ctx);
  // Tells whether the property is stored item by item.
  bool HasCollection(SerializeContext& ctx, std::string_view propName);
  // T is the variable's type, as Ref<Door> or int. Gives its default where nothing is stored.
  template <class T>
  T ReadObject(SerializeContext& ctx, std::string_view propName, Segment type) {
    auto segment = ctx.Path->UsePush(propName, type);
    return Unbox<T>(Read(rt::TypeOf<T>(), ctx));
  }
  // Where nothing is stored, a collection that is saved separately reads as empty, any other as absent. Items with a
  // save order, and those of arrays, go to their own places, with absent ones between them but none after the last. Any
  // other item whose class is missing, as a game's code may be, is left out and stays stored.
  template <class T>
  rt::Ref<List<T>> ReadList(SerializeContext& ctx, std::string_view propName, bool saveSeparately) {
    return ReadSequence<T>(ctx, propName, saveSeparately, false);
  }
  template <class T>
  rt::Ref<List<T>> ReadArray(SerializeContext& ctx, std::string_view propName, bool saveSeparately) {
    return ReadSequence<T>(ctx, propName, saveSeparately, true);
  }
  template <class TKey, class TValue>
  rt::Ref<Dictionary<TKey, TValue>> ReadDict(SerializeContext& ctx, std::string_view propName, bool saveSeparately);

  // ---- Actions of their own, at the node's save path.
  // A Sync form first has the waiting jobs run, and fails inside another one. An Async form takes the path at the call
  // and the node's state when its job runs. A ByPolicy form is one of the two, and its failures are only logged.

  void FreshSaveSync(const SavedValue& data);
  rt::Task<> FreshSaveAsync(const SavedValue& data, rt::CancelToken token = {});
  void FreshSaveByPolicy(const SavedValue& data);
  // These save one property alone, below its owner's path.
  rt::Task<> FreshSaveAsync(Node parent, std::string_view propName, const SavedValue& data, Segment type);
  void FreshSaveByPolicy(Node parent, std::string_view propName, const SavedValue& data, Segment type);

  // What the action throws goes to `onFail`, or to DefaultOnActionFailed. Waiting actions merge where they are the same
  // delegate, or where they were given equal hash coders.
  void FreshActionSync(Node parent, Work action, OnFail onFail = nullptr);
  rt::Task<> FreshActionAsync(Node parent, Work action, OnFail onFail = nullptr, rt::CancelToken token = {});
  void FreshActionByPolicy(Node parent, Work action, OnFail onFail = nullptr);
  rt::Task<> FreshActionAsync(Node parent, rt::Box hashCoder, Work action, OnFail onFail, rt::CancelToken token);
  void FreshActionByPolicy(Node parent, rt::Box hashCoder, Work action, OnFail onFail);

  void FreshDeleteSync(Node data);
  rt::Task<> FreshDeleteAsync(Node data, rt::CancelToken token = {});
  void FreshDeleteByPolicy(Node data);

  void FreshDeleteAllSync(Node savable);
  rt::Task<> FreshDeleteAllAsync(Node savable, rt::CancelToken token = {});
  void FreshDeleteAllByPolicy(Node savable);

  // These move what is stored under `oldId` to the id that the node has at the call.
  void FreshUpdateIdSync(Node data, std::string_view oldId);
  rt::Task<> FreshUpdateIdAsync(Node data, std::string_view oldId, rt::CancelToken token = {});
  void FreshUpdateIdByPolicy(Node data, std::string_view oldId);

  void FreshUpdateOrderSync(Node data, int order);
  rt::Task<> FreshUpdateOrderAsync(Node data, int order, rt::CancelToken token = {});
  void FreshUpdateOrderByPolicy(Node data, int order);

  // These tell whether the node's own record is stored.
  bool FreshHas(Node data);
  rt::Task<bool> FreshHasAsync(Node data, rt::CancelToken token = {});

  // These read the top of a tree, and give none only where nothing is stored.
  template <class T>
  rt::Ref<T> FreshReadSync(std::string_view kmid) {
    return Unbox<rt::Ref<T>>(RunSync(Reading(kmid, rt::TypeOf<T>())));
  }
  template <class T>
  rt::Task<rt::Ref<T>> FreshReadAsync(std::string_view kmid, rt::CancelToken token = {}) {
    return Unboxed<rt::Ref<T>>(RunAsync([&] { return Reading(kmid, rt::TypeOf<T>()); }, std::move(token)));
  }

  rt::Ref<IObjectPool<SerializeContext>> ContextBuilderPool;
  rt::Ref<IObjectPool<PathBuilder>> PathBuilderPool;

 protected:
  Serializer();
  void FreshSaveSync(Node parent, std::string_view propName, const SavedValue& data, Segment type);

  virtual std::unique_ptr<SerializeContext> CreateContext() { return std::make_unique<SerializeContext>(); }
  // These surround each action, on the thread that runs it; a job that never runs gets no context. What they throw
  // fails the action.
  virtual void OnGetContext(SerializeContext& ctx, bool withUniqueLock) {}
  virtual void OnReturnContext(SerializeContext& ctx) {}
  // Frees the lock and calls OnReturnContext, once for each action. A failure hook may call it early, in order to begin
  // a new action: the failed one then writes no more.
  virtual void ReturnContext(SerializeContext& ctx);

  // ---- The storage. It works at the context's path, and leaves that as it found it. For an object, `declared` is a
  // class or an interface, never a Ref.

  // Keeps the order of an ISaveWithOrder with the record.
  virtual void DoSaveObjectImpl(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx) = 0;
  // Returns an empty box where nothing is stored.
  virtual rt::Box DoReadImpl(const rt::Type& declared, SerializeContext& ctx, int& order) = 0;
  // Returns the ids of a collection's items, without the records of their members.
  virtual std::vector<std::string> DoListItems(SerializeContext& ctx) = 0;
  virtual bool Has(SerializeContext& ctx) = 0;
  virtual bool HasCollection(SerializeContext& ctx) = 0;
  virtual void DoDelete(SerializeContext& ctx) = 0;
  virtual void DoDeleteAll(SerializeContext& ctx) = 0;
  // The context stands at the parent, and both ids are segments of that type below it.
  virtual void DoUpdateId(SerializeContext& ctx, std::string_view oldId, std::string_view newId, Segment type) = 0;
  virtual void DoUpdateOrder(SerializeContext& ctx, int order) = 0;
  // Is told that the item at the context's path is damaged. Returns whether the collection goes on without it.
  virtual bool DropDamagedItem([[maybe_unused]] SerializeContext& ctx) { return false; }
  // Copies the record at that place, with all below it, to the context's path. A store that writes everything need not.
  virtual void DoCopy([[maybe_unused]] const StoredPlace& from, [[maybe_unused]] SerializeContext& ctx) {}

  // These throw a KeelmoorSerializeException that names the hook and the path. Where an override returns instead, the
  // action goes on, but counts as failed.
  virtual void DefaultOnActionFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnSaveObjectFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnDeleteFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnDeleteAllFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnUpdateIdFailed(SerializeContext& ctx, std::exception_ptr error);
  virtual void OnUpdateOrderFailed(SerializeContext& ctx, std::exception_ptr error);

  // The two passes: the storage, with the hooks of a savable value around it.
  virtual void DoSaveObject(const SavedValue& obj, SerializeContext& ctx);
  virtual rt::Box DoRead(const rt::Type& declared, SerializeContext& ctx, int& order);
  virtual void BeforeSerialize(ISavable& obj);
  virtual void AfterSerialize(ISavable& obj, SerializeContext& ctx);
  virtual void AfterDeserialize(ISavable& obj, SerializeContext& ctx);

 private:
  // An action of its own, before it is decided when and where it runs.
  struct Operation {
    const char* kind;  // Operations of the kind "" never merge.
    Node node;         // The path is that of this node, if any, and then the segment, if any.
    std::optional<std::string> segment = {};
    Segment type = Segment::Property;
    rt::Box subject = {};
    Work action = {};  // Stands in for the subject; it is boxed only when it is queued.
    std::function<void(SerializeContext&)> write = {};  // One of these two is set.
    std::function<rt::Box(SerializeContext&)> read = {};
  };
  Operation Saving(const SavedValue& data);
  Operation Saving(Node parent, std::string_view propName, const SavedValue& data, Segment type);
  Operation Acting(Node parent, std::optional<rt::Box> hashCoder, Work action, OnFail onFail);
  Operation Deleting(Node data);
  Operation DeletingAll(Node savable);
  Operation UpdatingId(Node data, std::string_view oldId);
  Operation UpdatingOrder(Node data, int order);
  Operation Asking(Node data);
  Operation Reading(std::string_view kmid, const rt::Type& declared);

  rt::Box RunSync(const Operation& operation);
  rt::Task<rt::Box> RunAsync(const std::function<Operation()>& make, rt::CancelToken token);
  void RunByPolicy(const std::function<Operation()>& make);
  IObjectPool<PathBuilder>::UsingScope BuildPath(const Operation& operation);
  rt::Box Run(const Operation& operation, PathBuilder& path, bool withUniqueLock);

  using Hook = void (Serializer::*)(SerializeContext&, std::exception_ptr);
  template <class F>
  void Attempt(SerializeContext& ctx, Hook onFailed, F write);
  void TakeAlong(ISavable& node, SerializeContext& ctx);
  void DeleteRecord(SerializeContext& ctx);
  void WriteOrder(SerializeContext& ctx, int order);

  rt::Box Read(const rt::Type& declared, SerializeContext& ctx);
  struct ItemRecord {
    std::string id;
    rt::Box item;
    int order = 0;
  };
  // Reads the records of a collection's items. The ids of those that are left out go to `unread`.
  std::vector<ItemRecord> ReadRecords(const rt::Type& declared, SerializeContext& ctx, std::vector<std::string>* unread);
  std::vector<rt::Box> ReadItems(const rt::Type& declared, SerializeContext& ctx, bool isArray,
                                 std::vector<std::string>& unread);
  template <class T>
  rt::Ref<List<T>> ReadSequence(SerializeContext& ctx, std::string_view propName, bool saveSeparately, bool isArray);
  template <class T>
  static T Unbox(const rt::Box& box) {
    T value{};
    if (!box.IsEmpty()) rt::TypeOf<T>().Assign(&value, box);
    return value;
  }
  template <class T>
  static rt::Task<T> Unboxed(rt::Task<rt::Box> task) {
    co_return Unbox<T>(co_await task);
  }

  std::atomic<SavePolicy> _savePolicy = SavePolicy::Sync;
  std::atomic<bool> _pathBuilderLocker{false};
  rt::Ref<IIdGenerator> _idGen;
};

template <class T>
rt::Ref<List<T>> Serializer::ReadSequence(SerializeContext& ctx, std::string_view propName, bool saveSeparately,
                                          bool isArray) {
  if (!saveSeparately) return ReadObject<rt::Ref<List<T>>>(ctx, propName, Segment::Property);
  auto segment = ctx.Path->UsePush(propName, Segment::Property);
  auto list = rt::New<List<T>>();
  for (const rt::Box& item : ReadItems(rt::TypeOf<T>(), ctx, isArray, list->unreadIds))
    list->items.push_back(Unbox<T>(item));
  return list;
}

template <class TKey, class TValue>
rt::Ref<Dictionary<TKey, TValue>> Serializer::ReadDict(SerializeContext& ctx, std::string_view propName,
                                                       bool saveSeparately) {
  auto converter = KmIdConverter::Require<TKey>();
  if (!saveSeparately) return ReadObject<rt::Ref<Dictionary<TKey, TValue>>>(ctx, propName, Segment::Property);
  auto segment = ctx.Path->UsePush(propName, Segment::Property);
  auto dictionary = rt::New<Dictionary<TKey, TValue>>();
  for (const ItemRecord& record : ReadRecords(rt::TypeOf<TValue>(), ctx, &dictionary->unreadIds)) {
    try {
      dictionary->items[converter->KeyOf(record.id)] = Unbox<TValue>(record.item);
    } catch (const Exception&) {
      throw DamagedSaveException("no key: " + record.id, std::current_exception());
    }
  }
  return dictionary;
}

}  // namespace Keelmoor
