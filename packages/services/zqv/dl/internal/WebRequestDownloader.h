#pragma once
#include "engine/net/WebRequest.h"
#include "engine/tasks/Routine.h"
#include "services/zqv/dl/common/BasicDownloadDetail.h"

namespace ZQV::Impl::DL {

enum class DLType { Bytes = 0, String = 1, Texture = 2, Audio = 3 };
RT_ENUM(DLType, Bytes, String, Texture, Audio)

// Brings the content of an address into memory, once.
class WebRequestDownloader : public BasicDownloadDetail, public ::ZQV::DL::IDownloadDetailResult {
  RT_OBJECT(WebRequestDownloader)
  WebRequestDownloader(std::string url, DLType type) : _url(std::move(url)), _type(type) {}

  // Three ways to have it done; a second start does nothing.
  void Start();
  // Ends with the download, also with a stopped one.
  rt::Task<rt::Ref<::ZQV::DL::IDownloadDetailResult>> StartAsync();
  // Raises the manager's progress event each frame.
  rt::Routine StartRoutine();

  const rt::Box& GetResultRaw() const override { return _resultRaw; }
  std::string GetUrl() const override { return _url; }
  // Neither exists: NotSupportedException.
  std::string GetDestinationPath() const override;
  rt::Ref<::ZQV::DL::ComplexDownloadOptions> GetOptions() const override;
  // -1 before the start.
  float GetProgress() const override;
  int GetHttpCode() const override { return _webRequest ? _webRequest->GetResponseCode() : 0; }
  // Nobody is told but the manager.
  void Stop() override { End(true); }
  void Dispose() override { End(false); }
  // It tells no progress.
  void SetCallbacks(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float>, rt::Action<bool> onDone) override {
    BasicDownloadDetail::SetCallbacks(std::move(owner), nullptr, std::move(onDone));
  }

 private:
  bool Send();
  void OnCompleted(const rt::Ref<rt::AsyncOperation>& request);
  void TakeResult();
  void End(bool manually);

  const std::string _url;
  const DLType _type;
  rt::Ref<rt::WebRequest> _webRequest;
  rt::Box _resultRaw;
};

}  // namespace ZQV::Impl::DL
