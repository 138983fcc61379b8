#pragma once
#include "saving/keelmoor/SerializeRoot.h"

// The holders of save trees.
//
//   auto holder = rt::New<DefaultImpl::KeelmoorOf<StageData>>("hall", serializer);
//   co_await holder->LoadAsync({});            // reads the root, or makes and stores a new one
//   holder->GetData()->SetCoins(3);            // from here on the records save themselves
namespace Keelmoor {

class IBackupService : public virtual rt::Interface {
  RT_INTERFACE(IBackupService)
  virtual void Backup() = 0;
  // Makes the backup as a job of that queue, behind the saves that wait there.
  virtual rt::Task<> BackupAsync(rt::Ref<AsyncIO> asyncIO, rt::CancelToken token) = 0;
};

// Loads and saves one root. Of the main thread.
class IKeelmoor : public virtual rt::IDisposable {
  RT_INTERFACE(IKeelmoor)
  virtual const std::string& GetId() const = 0;
  virtual rt::Ref<Serializer> GetSerializer() const = 0;
  virtual void Load() = 0;
  virtual rt::Task<> LoadAsync(rt::CancelToken token) = 0;
  // These write the root whole, whatever the serializer's policy.
  virtual void Save() = 0;
  virtual rt::Task<> SaveAsync(rt::CancelToken token) = 0;
  virtual void Backup() = 0;
  virtual rt::Task<> BackupAsync(rt::CancelToken token) = 0;

  template <class T>
  rt::Ref<T> CreateData() {
    return GetSerializer()->template CreateData<T>();
  }
};

template <class TData>
class IKeelmoorOf : public virtual IKeelmoor {
 public:
  // Returns the root, none before the first load.
  virtual rt::Ref<TData> GetData() const = 0;
};

namespace DefaultImpl {

// What holders share whatever their root's class.
class Keelmoor : public rt::Object, public virtual IKeelmoor {
  RT_LOCAL_OBJECT(Keelmoor, IKeelmoor)
  const std::string& GetId() const override { return _id; }
  rt::Ref<Serializer> GetSerializer() const override { return _serializer; }
  rt::Ref<IBackupService> GetBackupService() const { return _backupService; }
  void SetBackupService(rt::Ref<IBackupService> service) { _backupService = std::move(service); }
  // Without a backup service these do nothing.
  void Backup() override;
  rt::Task<> BackupAsync(rt::CancelToken token) override;
  // Disposes the serializer.
  void Dispose() override { _serializer->Dispose(); }

 protected:
  Keelmoor(std::string id, rt::Ref<Serializer> serializer);

 private:
  std::string _id;
  rt::Ref<Serializer> _serializer;
  rt::Ref<IBackupService> _backupService;
};

// The holder of a root of the class TData. A load that fails leaves the data as it was and stores nothing.
template <class TData>
class KeelmoorOf : public Keelmoor, public IKeelmoorOf<TData> {
  static_assert(std::derived_from<TData, SerializeRoot> && std::derived_from<TData, ISavable>);
  RT_LOCAL_OBJECT(KeelmoorOf, Keelmoor)
  using AsyncCallback = rt::Delegate<rt::Task<>()>;
  KeelmoorOf(std::string id, rt::Ref<Serializer> serializer) : Keelmoor(std::move(id), std::move(serializer)) {}

  rt::Ref<TData> GetData() const override { return _data; }
  // The first of each pair follows the synchronous operation, the second the asynchronous one. Either may be absent.
  void SetDataLoadedCallbacks(rt::Action<> onDataLoaded, AsyncCallback onDataLoadedAsync) {
    _onDataLoaded = std::move(onDataLoaded);
    _onDataLoadedAsync = std::move(onDataLoadedAsync);
  }
  void SetDataSavedCallbacks(rt::Action<> onDataSaved, AsyncCallback onDataSavedAsync) {
    _onDataSaved = std::move(onDataSaved);
    _onDataSavedAsync = std::move(onDataSavedAsync);
  }

  void Load() override {
    rt::Ref self(this);
    bool isNew = Adopt(GetSerializer()->template FreshReadSync<TData>(GetId()));
    if (_onDataLoaded) _onDataLoaded();
    if (isNew) Save();
  }
  rt::Task<> LoadAsync(rt::CancelToken token) override {
    bool isNew = Adopt(co_await GetSerializer()->template FreshReadAsync<TData>(GetId(), token));
    if (!_onDataLoadedAsync.IsSilent()) co_await _onDataLoadedAsync();
    // From here on it counts as loaded, and what is not stored once can't be stored in parts.
    if (isNew) co_await SaveAsync({});
  }
  void Save() override {
    rt::Ref self(this);
    if (_data) GetSerializer()->FreshSaveSync(_data);
    _awaitsFirstSave = false;
    if (_onDataSaved) _onDataSaved();
  }
  rt::Task<> SaveAsync(rt::CancelToken token) override {
    if (_data) co_await GetSerializer()->FreshSaveAsync(_data, token);
    _awaitsFirstSave = false;
    if (!_onDataSavedAsync.IsSilent()) co_await _onDataSavedAsync();
  }

 private:
  // Makes the root that was read, or a new one, the data, unless there is one: that is newer than what was read. Returns
  // whether it is yet to be stored.
  bool Adopt(rt::Ref<TData> root) {
    if (_data) return _awaitsFirstSave;
    _awaitsFirstSave = !root;
    if (!root) {
      // It gets its id before its serializer, or it would ask to have a record moved.
      root = CreateData<TData>();
      root->SetKmId(GetId());
    }
    root->SetSerializer(GetSerializer());
    _data = std::move(root);
    return _awaitsFirstSave;
  }

  rt::Action<> _onDataLoaded, _onDataSaved;
  AsyncCallback _onDataLoadedAsync, _onDataSavedAsync;
  rt::Ref<TData> _data;
  bool _awaitsFirstSave = false;
};

}  // namespace DefaultImpl
}  // namespace Keelmoor
