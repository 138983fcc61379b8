/*
 * Reads and decodes assets in parallel before the main thread needs them. PrepareAll works in
 * rounds: it prepares the places it has, looks up what they refer to with FindPlaces, and goes on
 * until nothing new turns up. An asset's state, guarded by _lock, goes from Untouched through Busy
 * to Ready; Take hands the result over, and SetMade marks what already exists. The list of open
 * preparers has a lock of its own.
 */
#include "engine/assets/AssetPreparer.h"

#include <set>

#include "engine/tasks/ParallelFor.h"

namespace rt {
namespace {

std::mutex openLock;
std::vector<std::shared_ptr<AssetPreparer>> open;

}  // namespace

AssetPreparer::AssetPreparer(std::shared_ptr<const BundleContent> content)
    : _content(std::move(content)), _states(_content->GetEntries().size()) {}

void AssetPreparer::Open(std::shared_ptr<AssetPreparer> preparer) {
  std::lock_guard guard(openLock);
  open.push_back(std::move(preparer));
}

void AssetPreparer::Close(const std::shared_ptr<AssetPreparer>& preparer) {
  std::lock_guard guard(openLock);
  std::erase(open, preparer);
}

std::string AssetPreparer::Describe(size_t asset) const {
  return _content->GetPath() + ": " + std::string(_content->GetEntries()[asset].name);
}

void AssetPreparer::FindPlaces(const std::string& address, std::vector<Place>& places) {
  auto add = [&](const std::shared_ptr<AssetPreparer>& bundle) {
    auto found = bundle->_content->Find(address);
    // Find gives a part of the entries themselves, so the distance from the first entry is the
    // asset's index.
    for (const AssetEntry& entry : found)
      places.push_back({bundle, size_t(&entry - bundle->_content->GetEntries().data())});
    return !found.empty();
  };
  if (add(shared_from_this())) return;
  std::lock_guard guard(openLock);
  for (const auto& other : open) {
    if (other->_content->GetAppId() == _content->GetAppId() && add(other)) return;
  }
}

void AssetPreparer::PrepareAll(const std::vector<std::string>& addresses) {
  std::vector<Place> places;
  for (const std::string& address : addresses) FindPlaces(address, places);
  PrepareAll(std::move(places));
}

void AssetPreparer::PrepareAll(std::vector<Place> places) {
  std::set<Place> seen;
  while (!places.empty()) {
    // Drops what an earlier round had, so circular references come to an end: if lamp refers to
    // wood and wood to lamp, the third round holds only lamp, is emptied here and leads nowhere.
    std::erase_if(places, [&](const Place& place) { return !seen.insert(place).second; });
    std::vector<std::vector<std::string>> references(places.size());
    ParallelFor(int(places.size()), 1, [&](int i) { references[i] = places[i].bundle->Prepare(places[i].asset); });
    std::vector<Place> next;
    for (size_t i = 0; i < places.size(); ++i) {
      for (const std::string& address : references[i]) places[i].bundle->FindPlaces(address, next);
    }
    places = std::move(next);
  }
}

std::vector<std::string> AssetPreparer::Prepare(size_t asset) {
  std::unique_lock guard(_lock);
  _change.wait(guard, [&] { return _states[asset] != State::Busy; });
  if (_states[asset] == State::Made) return {};
  if (_states[asset] == State::Untouched) {
    _states[asset] = State::Busy;
    // Reads without the lock, so that others can get on with other assets; Busy makes them wait
    // for this one.
    guard.unlock();
    PreparedAsset prepared = Read(asset);
    guard.lock();
    _ready[asset] = std::move(prepared);
    _states[asset] = State::Ready;
    _change.notify_all();
  }
  return _ready[asset].references;
}

PreparedAsset AssetPreparer::Take(size_t asset) {
  std::unique_lock guard(_lock);
  _change.wait(guard, [&] { return _states[asset] != State::Busy; });
  if (_states[asset] == State::Ready) {
    // The result is moved out, so a later Prepare or Take has to read the asset again.
    _states[asset] = State::Untouched;
    return std::move(_ready.extract(asset).mapped());
  }
  guard.unlock();
  return Read(asset);
}

void AssetPreparer::SetMade(size_t asset, bool made) {
  std::lock_guard guard(_lock);
  if (_states[asset] == State::Ready) _ready.erase(asset);
  // A Busy asset is left alone, since its reader will still store a result and set Ready.
  if (_states[asset] != State::Busy) _states[asset] = made ? State::Made : State::Untouched;
}

void AssetPreparer::Clear() {
  std::lock_guard guard(_lock);
  _ready.clear();
  std::ranges::replace(_states, State::Ready, State::Untouched);
}

PreparedAsset AssetPreparer::Read(size_t asset) const {
  const AssetEntry& entry = _content->GetEntries()[asset];
  try {
    Bytes buffer;
    return AssetReaders::Prepare(entry.type, _content->Read(entry, buffer), Describe(asset));
  } catch (...) {
    // Keeps the error for make(), so that one unreadable asset does not stop the preparation of
    // the others.
    auto fail = [error = std::current_exception()](const Ref<AssetResolver>&) -> Ref<EngineObject> {
      std::rethrow_exception(error);
    };
    return {fail, {}};
  }
}

}  // namespace rt
