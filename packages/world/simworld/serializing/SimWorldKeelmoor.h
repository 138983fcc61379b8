#pragma once
#include "foundation/plainkit/SimpleEvent.h"
#include "world/simworld/serializing/SWBackupService.h"

namespace Kestrum::Nimbo::SimWorld {

class ISimWorldKeelmoor : public virtual ::Keelmoor::IKeelmoor {
  RT_INTERFACE(ISimWorldKeelmoor)
  struct EventArgs {
    rt::Ref<ISimWorldKeelmoor> Keelmoor;
    bool IsAsync = false;  // raised by the operation whose name ends so
  };
  using Event = Plainkit::SimpleEventOf<const EventArgs&>;

  virtual rt::Ref<SimWorldKmSerializer> GetSWSerializer() const = 0;
  virtual rt::Ref<SWBackupService> GetSWBackupService() const = 0;
  // Raised after each load, and after each save of the whole record, that succeeded.
  virtual const rt::Ref<Event>& GetOnDataLoaded() const = 0;
  virtual const rt::Ref<Event>& GetOnDataSaved() const = 0;
};

namespace Internal {

// What the roots share whatever their record's class.

// Is told why a record could not be loaded. Returns once a damaged one can be read again; for any other error it throws an
// UnableToLoadDataException, and leaves all as it is.
void MendRoot(const std::string& id, SimWorldKmSerializer& serializer, const std::function<void()>& read,
              const std::exception_ptr& error);
// ArgumentException for an id that cannot be stored.
const std::string& CheckRootId(const std::string& id);
void RegisterRoot(const rt::Ref<ISimWorldKeelmoor>& root);
void UnregisterRoot(const rt::Ref<ISimWorldKeelmoor>& root);

}  // namespace Internal

// Holds one top-level record of the world. A damaged record is replaced by that of the newest backup that can be read.
//
//   auto root = rt::New<SimWorldKeelmoor<QuestData>>("CentralQuestProcessor");   // in a container of its own
//   root->Load();                          // reads the record, or makes and stores a new one
//   root->GetData()->SetDone(true);        // from here on the record saves itself
//
// Save and SaveAsync fail when the record did not reach the disk; it is tried again later all the same.
template <class T>
class SimWorldKeelmoor : public ::Keelmoor::DefaultImpl::KeelmoorOf<T>, public virtual ISimWorldKeelmoor {
  using Base = ::Keelmoor::DefaultImpl::KeelmoorOf<T>;

 public:
  RT_LOCAL_OBJECT(SimWorldKeelmoor, ::Keelmoor::DefaultImpl::KeelmoorOf<T>, ISimWorldKeelmoor)
  explicit SimWorldKeelmoor(const std::string& id) : SimWorldKeelmoor(id, MakeSerializer(id)) {}
  // Several roots can share a container.
  SimWorldKeelmoor(std::string id, rt::Ref<SimWorldKmSerializer> serializer)
      : Base(Internal::CheckRootId(id), serializer) {
    _serializer = std::move(serializer);
    this->SetBackupService(rt::New<SWBackupService>(this->GetId(), _serializer));
    _serializer->FilebaseRenewed.Add(GetRenewalHandler());
    Internal::RegisterRoot(this);
  }

  rt::Ref<SimWorldKmSerializer> GetSWSerializer() const override { return _serializer; }
  rt::Ref<SWBackupService> GetSWBackupService() const override {
    return rt::Cast<SWBackupService>(this->GetBackupService());
  }
  const rt::Ref<ISimWorldKeelmoor::Event>& GetOnDataLoaded() const override { return _onDataLoaded; }
  const rt::Ref<ISimWorldKeelmoor::Event>& GetOnDataSaved() const override { return _onDataSaved; }

  void Load() override {
    rt::Ref self(this);
    for (std::exception_ptr error;; Mend(std::exchange(error, nullptr))) {
      try {
        LoadingMark mark(_loadsUnderWay);
        Base::Load();
        break;
      } catch (...) {
        error = std::current_exception();
      }
    }
    EndLoad(false);
  }
  // A cancelled load ends without an error and without the event.
  rt::Task<> LoadAsync(rt::CancelToken token) override {
    for (std::exception_ptr error;; Mend(std::exchange(error, nullptr))) {
      try {
        LoadingMark mark(_loadsUnderWay);
        co_await Base::LoadAsync(token);
        break;
      } catch (const rt::OperationCanceledException&) {
        co_return;
      } catch (...) {
        error = std::current_exception();
      }
    }
    EndLoad(true);
  }
  void Save() override {
    rt::Ref self(this);
    std::exception_ptr error;
    try {
      Base::Save();
      // A new record waits for the end of the frame, as all changes do.
      if (_loadsUnderWay == 0) _serializer->Store();
    } catch (...) {
      error = std::current_exception();
    }
    EndSave(error, false);
  }
  rt::Task<> SaveAsync(rt::CancelToken token) override {
    std::exception_ptr error;
    try {
      co_await Base::SaveAsync(token);
      co_await _serializer->StoreAsync();
    } catch (...) {
      error = std::current_exception();
    }
    EndSave(error, true);
  }
  void Dispose() override {
    rt::Ref self(this);
    _serializer->Finish();
    Release();
    Base::Dispose();
  }

 protected:
  // Ends the root without closing its container.
  void Release() {
    _onDataLoaded->RemoveAllListeners();
    _onDataSaved->RemoveAllListeners();
    _serializer->FilebaseRenewed.Remove(GetRenewalHandler());
    Internal::UnregisterRoot(this);
  }

 private:
  struct LoadingMark {
    explicit LoadingMark(int& count) : count(++count) {}
    ~LoadingMark() { --count; }
    int& count;
  };

  static rt::Ref<SimWorldKmSerializer> MakeSerializer(const std::string& id) {
    if (id.empty()) throw rt::ArgumentNullException("id");
    return rt::New<SimWorldKmSerializer>(id);
  }
  rt::Action<> GetRenewalHandler() { return {rt::WeakRef(this), &SimWorldKeelmoor::SaveAll}; }
  void SaveAll() {
    if (!this->GetData()) return;
    this->GetData()->SetDirty(true, true);
    rt::Guarded([this] { Save(); });
  }
  static void Read(SimWorldKmSerializer& serializer, const std::string& id) { serializer.FreshReadSync<T>(id); }
  void Mend(const std::exception_ptr& error) {
    Internal::MendRoot(this->GetId(), *_serializer, [this] { Read(*_serializer, this->GetId()); }, error);
  }
  void EndLoad(bool isAsync) {
    _serializer->NoteSoundRoot(this->GetId(), [store = &*_serializer](const std::string& id) { Read(*store, id); });
    _onDataLoaded->Trigger({this, isAsync});
  }
  void EndSave(const std::exception_ptr& error, bool isAsync) {
    if (!error) return _onDataSaved->Trigger({this, isAsync});
    // A new record can be used although it could not be stored yet: a full disk stops no game.
    if (_loadsUnderWay == 0) std::rethrow_exception(error);
    rt::LogException(error);
  }

  rt::Ref<SimWorldKmSerializer> _serializer;
  rt::Ref<ISimWorldKeelmoor::Event> _onDataLoaded = rt::New<ISimWorldKeelmoor::Event>();
  rt::Ref<ISimWorldKeelmoor::Event> _onDataSaved = rt::New<ISimWorldKeelmoor::Event>();
  int _loadsUnderWay = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
