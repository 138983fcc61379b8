/*
 * Keeps loaded data bags in a map by id and counts the references to each. A request loads a bag
 * through the one serializer that the bags share, puts it into the map and hands out a DataBagRC,
 * whose constructor raises the count and whose Dispose lowers it. A count that falls to zero sets
 * a time, and a repeating timer later drops the bags whose time has come. Asynchronous loads under
 * way stand in a second map, so that two requests for one id end with the same bag.
 */
#include "world/simworld/serializing/DataBagManProcessor.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Time.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(DataBagManProcessor, RT_BASES(Plainkit::Destroyable, IProcessor));

// ---- References

DataBagRC::DataBagRC(rt::Ref<DataBagManProcessor> manager, rt::Ref<DataBagData> dataBag)
    : _manager(manager), _dataBag(std::move(dataBag)) {
  if (_dataBag) manager->RefDataBag(_dataBag->GetKmId());
}

void DataBagRC::Dispose() {
  // The field is emptied first, so a second Dispose, or the destructor after it, does not lower
  // the count again.
  rt::Ref<DataBagData> bag = std::exchange(_dataBag, nullptr);
  if (!bag) return;
  // The manager of a later world has nothing to do with this reference.
  if (auto manager = _manager.Lock()) manager->DerefDataBag(bag->GetKmId());
}

DataBagRC::~DataBagRC() {
  if (!_dataBag) return;
  std::string id = _dataBag->GetKmId();
  rt::LogError("当前DataBagRC：" + id + "未被正确Dispose");
  // The counts belong to the main thread. The task takes copies of the weak manager and the id,
  // because this object is gone when it runs.
  rt::PostToMainThread([manager = _manager, id] {
    if (auto alive = manager.Lock()) alive->DerefDataBag(id);
  });
}

// ---- The manager

DataBagManProcessor::DataBagManProcessor() : _tz(rt::New<TimeZoneMember>()) {
  SimWorldMan::GetTimeZones()->SwitchTimeZone(_tz, TimeZoneNames::RealWorld);
  // 10 differs from the initial 0, so this call also starts the timer, which then looks at the
  // bags every 5 seconds.
  SetSecondsBeforeDeref(10);
  _serializer = rt::New<SimWorldKmSerializer>(FILENAME);
}

void DataBagManProcessor::OnDispose() {
  _tz->Dispose();
  // The bags can still save until all is written.
  _serializer->Dispose();
  // The map is emptied before the bags go, so a reference that is released from now on finds no
  // entry and changes nothing.
  for (auto& [id, bag] : std::exchange(_loadedDataBags, {})) bag.bagKm->Dispose();
  SingletonProcessor::OnDispose();
}

void DataBagManProcessor::SetSecondsBeforeDeref(float value) {
  if (value == _secondsBeforeDeref) return;
  // Bags that wait already keep the time they were given under the old value. With a look every
  // half of it, a value of 10 lets an unused bag go about 10 to 15 seconds after its last
  // reference.
  _secondsBeforeDeref = value;
  if (int old = std::exchange(_intervalId, 0)) _tz->RemoveTimer(old);
  _intervalId = _tz->AddInterval(value / 2, {rt::WeakRef(this), &DataBagManProcessor::OnDeref});
}

bool DataBagManProcessor::Exists(const std::string& id) {
  // A save still in the queue may be the one that stores this bag, so the queue runs before the
  // container is asked.
  _serializer->GetAsyncIO()->ForceRun();
  return _serializer->HasRoot(id);
}

void DataBagManProcessor::Keep(const rt::Ref<DataBagKeelmoor>& km) {
  // The bag starts with no reference but with a time, so one that nobody takes, as after a
  // cancelled request, still goes.
  _loadedDataBags[km->GetId()] = {km, 0, rt::Time::GetUnscaledTime() + _secondsBeforeDeref};
}

rt::Ref<DataBagRC> DataBagManProcessor::MakeReference(const std::string& id) {
  auto found = _loadedDataBags.find(id);
  return found == _loadedDataBags.end() ? rt::New<DataBagRC>()
                                        : rt::New<DataBagRC>(this, found->second.bagKm->GetData());
}

rt::Ref<DataBagRC> DataBagManProcessor::GetDataBag(const std::string& id, bool createIfMissing) {
  rt::Ref self(this);
  // A load that is under way is brought to its end: a bag must not become two.
  for (int round = 0; _loads.contains(id); ++round) {
    // A load that does not end with the queue would keep this loop going for ever.
    if (round == 100) throw rt::InvalidOperationException("The data bag " + id + " is being loaded.");
    _serializer->GetAsyncIO()->ForceComplete();
  }
  if (!_loadedDataBags.contains(id) && (createIfMissing || Exists(id))) {
    auto km = rt::New<DataBagKeelmoor>(id, _serializer);
    try {
      km->Load();
    } catch (...) {
      // The root registered itself when it was made, so a failed one must be disposed of before
      // the error goes on.
      km->Dispose();
      throw;
    }
    Keep(km);
  }
  return MakeReference(id);
}

rt::Task<> DataBagManProcessor::LoadDataBagAsync(std::string id) {
  auto km = rt::New<DataBagKeelmoor>(id, _serializer);
  std::exception_ptr error;
  try {
    co_await km->LoadAsync({});
  } catch (...) {
    error = std::current_exception();
  }
  // Removed however the load ended, so that the next request after a failure starts afresh. After
  // the end of the manager the map of bags has been emptied already, and a bag kept now would not
  // be disposed of.
  _loads.erase(id);
  if (!error && !GetDestroyed()) {
    Keep(km);
    co_return;
  }
  km->Dispose();
  if (error) std::rethrow_exception(error);
}

rt::Task<rt::Ref<DataBagRC>> DataBagManProcessor::GetDataBagAsync(std::string id, rt::CancelToken token,
                                                                  bool createIfMissing) {
  token.ThrowIfCancelled();
  auto load = _loads.find(id);
  if (load == _loads.end() && !_loadedDataBags.contains(id) && (createIfMissing || Exists(id))) {
    // Whoever cancels gives up waiting; others may want the bag.
    rt::Task<> task = LoadDataBagAsync(id);
    // A load that ended at once has already tried to erase its id. Adding it now would leave an
    // entry that nobody removes, and GetDataBag would take the bag for one still loading.
    if (!task.IsCompleted())
      load = _loads.insert_or_assign(id, task).first;
    else
      co_await task;
  }
  if (load != _loads.end()) {
    // A copy, because the load erases its entry in the map before it ends.
    rt::Task<> task = load->second;
    co_await task;
  }
  token.ThrowIfCancelled();
  co_return MakeReference(id);
}

rt::Ref<DataBagRC> DataBagManProcessor::LoadDataBag(const rt::Ref<SWEntity>& entity) {
  rt::Ref<SaveToDataBagConf> conf = entity->entityConf->persistenceConf->dataBagConf;
  if (!conf) throw rt::NullReferenceException("dataBagId为空");
  conf->ValidateAndThrow();
  rt::Ref<DataBagRC> bag = GetDataBag(OrEmpty(conf->dataBagId), true);
  try {
    // The controller and the caller share this one reference, so a caller that disposes of it
    // takes the bag from the entity too. A controller that has a bag already throws, and the new
    // reference is given back.
    entity->GetController<EntityPersistenceController>()->SetDataBagRC(bag);
  } catch (...) {
    bag->Dispose();
    throw;
  }
  return bag;
}

void DataBagManProcessor::RefDataBag(const std::string& id) {
  auto found = _loadedDataBags.find(id);
  if (found == _loadedDataBags.end()) throw rt::NullReferenceException("no data bag found, id:" + id);
  ++found->second.refCount;
  found->second.derefTime = 0;
}

void DataBagManProcessor::DerefDataBag(const std::string& id) {
  auto found = _loadedDataBags.find(id);
  if (found == _loadedDataBags.end()) return;
  DataBagRefInfo& bag = found->second;
  bag.refCount = std::max(bag.refCount - 1, 0);
  if (bag.refCount == 0) bag.derefTime = rt::Time::GetUnscaledTime() + _secondsBeforeDeref;
}

void DataBagManProcessor::OnDeref() {
  double now = rt::Time::GetUnscaledTime();
  std::vector<rt::Ref<DataBagKeelmoor>> unused;
  std::erase_if(_loadedDataBags, [&](const auto& entry) {
    const DataBagRefInfo& bag = entry.second;
    if (bag.refCount > 0 || bag.derefTime > now) return false;
    // Disposed of after the walk, since what a Dispose sets off could change the map while it is
    // being walked.
    unused.push_back(bag.bagKm);
    return true;
  });
  if (unused.empty()) return;
  // Its last changes may still wait to be written.
  _serializer->GetAsyncIO()->ForceComplete();
  for (const auto& km : unused) km->Dispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
