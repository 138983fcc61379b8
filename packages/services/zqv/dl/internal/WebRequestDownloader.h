#pragma once
#include "engine/net/WebRequest.h"
#include "engine/tasks/Routine.h"
#include "services/zqv/dl/internal/DownloadCallbacks.h"

namespace ZQV::Impl::DL {

enum class DLType { Bytes = 0, String = 1, Texture = 2, Audio = 3 };
RT_ENUM(DLType, Bytes, String, Texture, Audio)

// Brings the content of an address into memory, once.
class WebRequestDownloader : public rt::Object, public ::ZQV::DL::IDownloadDetailResult {
  RT_OBJECT(WebRequestDownloader)
  WebRequestDownloader(std::string url, DLType type) : _url(std::move(url)), _type(type) {}

  // Three ways to have it done; a second start does nothing.
  void Start();
  // Ends with the download, also with a stopped one.
  rt::Task<rt::Ref<::ZQV::DL::IDownloadDetailResult>> StartAsync();
  // Raises the manager's progress event each frame.
  rt::Routine StartRoutine();

  const rt::Box& GetResultRaw() const override { return _resultRaw; }
  std::string GetKey() const override { return _key.empty() ? _url : _key; }
  void SetKey(const std::string& value) override { _key = value; }
  std::string GetUrl() const override { return _url; }
  // Neither exists: NotSupportedException.
  std::string GetDestinationPath() const override;
  rt::Ref<::ZQV::DL::ComplexDownloadOptions> GetOptions() const override;
  ::ZQV::DL::DownloadStatus GetStatus() const override;
  // -1 before the start.
  float GetProgress() const override;
  std::exception_ptr GetException() const override { return _exception; }
  int GetHttpCode() const override { return _webRequest ? _webRequest->GetResponseCode() : 0; }
  // Nobody is told but the manager.
  void Stop() override { End(true); }
  void Dispose() override { End(false); }
  void SetCallbacks(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float> onProgress,
                    rt::Action<bool> onDone) override;
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  bool IsDone() const override { return _isDone; }

 private:
  bool Send();
  void OnCompleted(const rt::Ref<rt::AsyncOperation>& request);
  void TakeResult();
  void End(bool manually);

  const std::string _url;
  const DLType _type;
  std::string _key;
  rt::Ref<rt::WebRequest> _webRequest;
  DownloadCallbacks _callbacks;
  rt::Event<> _complete;
  rt::Box _resultRaw;
  std::exception_ptr _exception;
  bool _isDone = false;
  bool _stopped = false;
};

}  // namespace ZQV::Impl::DL
