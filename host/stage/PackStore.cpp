#include "host/stage/PackStore.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"
#include "services/zqv/dl/DL.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace host {

using Tovu::E3D::GoogleGAD::IAssetPackDownload;

namespace {

// The store's ids have letters, digits and "_" alone.
std::string ToKey(std::string id) {
  std::ranges::replace_if(
      id, [](unsigned char c) { return !std::isalnum(c); }, '_');
  return id;
}

}  // namespace

class PackStore::Download : public rt::Object, public IAssetPackDownload {
  RT_LOCAL_OBJECT(Download, IAssetPackDownload)
  Download(rt::Ref<PackStore> store, std::string id) : _store(std::move(store)), _id(std::move(id)) {}
  void Start(const rt::CancelToken& token) { _task = Run(token); }

  bool IsDone() const override { return _task.IsCompleted(); }
  int64_t GetTotalSize() const override { return _size; }
  float GetProgress() const override { return _progress; }
  std::exception_ptr GetException() const override { return _task.GetError(); }
  void AddMoreInfo(const std::string&, const rt::Box&) override {}
  void Dispose() override { _store->Pause(_id); }

 private:
  rt::Task<> Run(rt::CancelToken token) {
    using ZQV::DL;
    const Delivery* delivery = _store->Look(_id);
    if (!delivery) throw DL::DownloadErrorException(DL::ErrorType::OptionNotSupported, "the store has no " + _id);
    _size = delivery->GetSize();
    for (_store->Start(_id); delivery->IsRunning(); _progress = float(_store->Look(_id)->progress))
      co_await rt::NextFrame(token);
    if (delivery->errorCode != 0)
      throw DL::DownloadErrorException(DL::ErrorType::InternalError, std::to_string(delivery->errorCode));
    if (delivery->state != State::Completed) throw rt::OperationCanceledException();
    WriteFiles(delivery->pack.files, delivery->pack.target);
    _store->Cancel(_id);
    if (auto record = Kestrum::Nimbo::SubAppSys::SubAppMan::GetData(_id, false)) record->RefreshInfo();
  }

  const rt::Ref<PackStore> _store;
  const std::string _id;
  rt::Task<> _task;
  int64_t _size = 0;
  float _progress = 0;
};

int64_t PackStore::Delivery::GetSize() const {
  int64_t size = 0;
  for (const GameFile& file : pack.files) size += int64_t(file.bytes.size());
  return size;
}

PackStore::PackStore(std::string folder, rt::ScriptedHost& host) : _folder(std::move(folder)) {
  auto answer = [&](const char* route, void (PackStore::*order)(const std::string&)) {
    host.AnswerWith(route, [store = rt::Ref(this), order](const std::string& arguments) {
      const std::string key = rt::ScriptedHost::ReadArgument(arguments, "key");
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

void PackStore::Offer(const std::string& id, Pack pack) { _deliveries[ToKey(id)] = {std::move(pack)}; }
void PackStore::Fail(const std::string& id, int errorCode) { _deliveries.at(ToKey(id)).comingError = errorCode; }
std::string PackStore::GetResourceRoot(const std::string& id) const { return rt::Path::Combine(_folder, ToKey(id)); }

bool PackStore::CanDownload(const std::string& id) { return _deliveries.contains(ToKey(id)); }
std::string PackStore::GetVersion(const std::string& id) { return _deliveries.at(ToKey(id)).pack.version; }

rt::Ref<IAssetPackDownload> PackStore::StartDownload(const std::string& id, const rt::CancelToken& token) {
  auto download = rt::New<Download>(rt::Ref(this), id);
  download->Start(token);
  return download;
}

PackStore::Delivery* PackStore::Look(const std::string& id) {
  const auto found = _deliveries.find(ToKey(id));
  if (found == _deliveries.end()) return nullptr;
  Delivery& delivery = found->second;
  const double now = rt::Time::GetRealTime(), passed = now - std::exchange(delivery.lookedAt, now);
  if (!delivery.IsRunning()) return &delivery;

  const rt::NetworkReachability network = rt::Device::Get().reachability;
  if (network == rt::NetworkReachability::None) {
    delivery.state = State::Ended;
    delivery.errorCode = kNoNetwork;
    return &delivery;
  }
  if (delivery.pack.needsWifi && network != rt::NetworkReachability::Local) {
    delivery.state = State::WaitsForWifi;
    return &delivery;
  }
  delivery.state = State::Downloading;
  delivery.progress = delivery.pack.seconds > 0 ? std::min(delivery.progress + passed / delivery.pack.seconds, 1.0) : 1;
  if (delivery.comingError != 0 && delivery.progress >= 0.5) {
    delivery.progress = 0.5;
    delivery.state = State::Ended;
    delivery.errorCode = std::exchange(delivery.comingError, 0);
  } else if (delivery.progress == 1) {
    GameFiles files = delivery.pack.files;
    for (GameFile& file : files) file.name = rt::Replace(file.name, "res#lang_", "res_lang_");
    WriteFiles(files, GetResourceRoot(id));
    delivery.state = State::Completed;
  }
  return &delivery;
}

void PackStore::Start(const std::string& id) {
  Delivery* delivery = Look(id);
  if (!delivery || delivery->state == State::Completed) return;
  delivery->state = State::Downloading;
  delivery->errorCode = 0;
}

void PackStore::Pause(const std::string& id) {
  if (Delivery* delivery = Look(id); delivery && delivery->IsRunning()) delivery->state = State::Ended;
}

void PackStore::Cancel(const std::string& id) {
  Delivery* delivery = Look(id);
  if (!delivery) return;
  delivery->state = State::Ended;
  delivery->progress = 0;
  rt::Directory::Delete(GetResourceRoot(id));
}

std::string PackStore::Describe(const std::string& id) {
  static const Delivery unknown{.state = State::Unknown};
  const Delivery* found = Look(id);
  const Delivery& delivery = found ? *found : unknown;
  return rt::ToJson(rt::OrderedMap<std::string, rt::Box>{{"state", int(delivery.state)},
                                                         {"progress", int(delivery.progress * 100 + 1e-3)},
                                                         {"totalSize", delivery.GetSize()},
                                                         {"errorCode", delivery.errorCode}});
}

}  // namespace host

RT_CLASS(host::PackStore, RT_BASES(Tovu::E3D::GoogleGAD::IAssetPackStore));
