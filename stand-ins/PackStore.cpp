/*
 * Simulates downloads of content packs with no background work: a delivery moves on only when
 * something looks at it. The route handlers run an order and then describe the pack, and both
 * steps go through Look, which turns the real time since the last look into progress. On
 * completion Look writes the pack's files into its folder, and Cancel deletes that folder again.
 * Deliveries and folders are both found by the id as ToKey rewrites it.
 */
#include "stand-ins/PackStore.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"

namespace rt {

namespace {

// The store's ids have letters, digits and "_" alone.
std::string ToKey(std::string id) {
  // Takes unsigned char because isalnum is undefined for negative values. "pond-2" becomes
  // "pond_2", so ids that differ only in such characters share one delivery and one folder.
  std::ranges::replace_if(
      id, [](unsigned char c) { return !std::isalnum(c); }, '_');
  return id;
}

}  // namespace

int64_t PackStore::Delivery::GetSize() const {
  int64_t size = 0;
  for (const GameFile& file : pack.files) size += int64_t(file.bytes.size());
  return size;
}

PackStore::PackStore(std::string folder, ScriptedHost& host) : _folder(std::move(folder)) { AnswerRoutes(host); }

void PackStore::AnswerRoutes(ScriptedHost& host) {
  auto answer = [&](const char* route, void (PackStore::*order)(const std::string&)) {
    // The handler holds its own Ref to the store, since it stays in the host's table long after
    // this call has returned.
    host.AnswerWith(route, [store = Ref(this), order](const std::string& arguments) {
      const std::string key = ScriptedHost::ReadArgument(arguments, "key");
      // The order runs before Describe, so the reply shows the state that it led to. The info
      // route passes no order and only describes.
      if (order) (*store.*order)(key);
      return store->Describe(key);
    });
  };
  answer("bundle/startDownload", &PackStore::Start);
  answer("bundle/pauseDownload", &PackStore::Pause);
  answer("bundle/cancelDownload", &PackStore::Cancel);
  answer("bundle/getFullDownloadInfo", nullptr);
  host.Answer("util/supportBundle", "true");
}

// Offering an id again replaces the whole delivery: progress, state and a coming error start
// afresh.
void PackStore::Offer(const std::string& id, Pack pack) { _deliveries[ToKey(id)] = {std::move(pack)}; }
// The pack must have been offered before; at() throws for an unknown id.
void PackStore::Fail(const std::string& id, int errorCode) { _deliveries.at(ToKey(id)).comingError = errorCode; }
std::string PackStore::GetResourceRoot(const std::string& id) const {
  // The folder on disk stands for completion. This does not call Look, so a download whose time is
  // up still gives "" until a route asks about it.
  const std::string folder = GetFolder(id);
  return Directory::Exists(folder) ? folder : "";
}
std::string PackStore::GetFolder(const std::string& id) const { return Path::Combine(_folder, ToKey(id)); }

PackStore::Delivery* PackStore::Look(const std::string& id) {
  const auto found = _deliveries.find(ToKey(id));
  if (found == _deliveries.end()) return nullptr;
  Delivery& delivery = found->second;
  // The time is noted even for a delivery that is not running. Start looks first, so a pause or
  // the wait before the start never counts as download time.
  const double now = Time::GetRealTime(), passed = now - std::exchange(delivery.lookedAt, now);
  if (!delivery.IsRunning()) return &delivery;

  const NetworkReachability network = Device::Get().reachability;
  if (network == NetworkReachability::None) {
    delivery.state = State::Ended;
    delivery.errorCode = kNoNetwork;
    return &delivery;
  }
  // Waiting still counts as running, so a later look on a local network carries on from the
  // progress so far.
  if (delivery.pack.needsWifi && network != NetworkReachability::Local) {
    delivery.state = State::WaitsForWifi;
    return &delivery;
  }
  delivery.state = State::Downloading;
  // With 2 seconds for the pack, 0.5 passed seconds add 0.25. The cap gives exactly 1.0, which the
  // comparison with 1 below relies on.
  delivery.progress = delivery.pack.seconds > 0 ? std::min(delivery.progress + passed / delivery.pack.seconds, 1.0) : 1;
  // Comes before the test for completion, so that one long step from 0 to 1 still fails at one
  // half. The exchange uses the error up, and the next Start goes on from 0.5.
  if (delivery.comingError != 0 && delivery.progress >= 0.5) {
    delivery.progress = 0.5;
    delivery.state = State::Ended;
    delivery.errorCode = std::exchange(delivery.comingError, 0);
  } else if (delivery.progress == 1) {
    // Renames in a copy, so the offered pack keeps its own names.
    GameFiles files = delivery.pack.files;
    for (GameFile& file : files) file.name = Replace(file.name, "res#lang_", "res_lang_");
    WriteFiles(files, GetFolder(id));
    delivery.state = State::Completed;
  }
  return &delivery;
}

void PackStore::Start(const std::string& id) {
  Delivery* delivery = Look(id);
  if (!delivery || delivery->state == State::Completed) return;
  // If Look has just ended the delivery for want of a network, this sets it running again, and the
  // look in Describe ends it anew with the same code.
  delivery->state = State::Downloading;
  delivery->errorCode = 0;
}

void PackStore::Pause(const std::string& id) {
  // Look may complete the delivery at this moment; then it is no longer running and stays
  // completed.
  if (Delivery* delivery = Look(id); delivery && delivery->IsRunning()) delivery->state = State::Ended;
}

void PackStore::Cancel(const std::string& id) {
  Delivery* delivery = Look(id);
  if (!delivery) return;
  delivery->state = State::Ended;
  delivery->progress = 0;
  Directory::Delete(GetFolder(id));
}

std::string PackStore::Describe(const std::string& id) {
  static const Delivery unknown{.state = State::Unknown};
  const Delivery* found = Look(id);
  const Delivery& delivery = found ? *found : unknown;
  // The small addend keeps rounding errors from losing a percent: 0.29 * 100 is slightly below 29
  // and would be cut to 28.
  return ToJson(OrderedMap<std::string, Box>{{"state", int(delivery.state)},
                                             {"progress", int(delivery.progress * 100 + 1e-3)},
                                             {"totalSize", delivery.GetSize()},
                                             {"errorCode", delivery.errorCode}});
}

RT_CLASS(PackStore);

}  // namespace rt
