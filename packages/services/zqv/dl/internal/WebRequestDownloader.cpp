/*
 * Brings one address into memory as bytes, text, a texture or a sound clip. Send picks the
 * receiving handler by the wanted kind; the plain, awaited and per-frame starts go through it and
 * end in OnCompleted, which turns the outcome into a result or an error and then tells the
 * listeners. They share _isDone: once it is set, no start sends and no completion is handled
 * again, so End can abort a request without a second report.
 */
#include "services/zqv/dl/internal/WebRequestDownloader.h"

#include "engine/audio/DownloadAudioClip.h"
#include "engine/core/Describe.h"
#include "engine/graphics/Texture2D.h"
#include "engine/net/DownloadTexture.h"
#include "services/zqv/dl/DownloadErrors.h"

namespace ZQV::Impl::DL {

RT_CLASS(WebRequestDownloader, RT_BASES(BasicDownloadDetail, ZQV::DL::IDownloadDetailResult));

using ErrorType = ::ZQV::DL::ErrorType;

namespace {

// Whatever a server sends, the memory stays free for the game.
class BoundedBuffer : public rt::DownloadBuffer {
  RT_LOCAL_OBJECT(BoundedBuffer, rt::DownloadBuffer)
  void Begin(int64_t length) override {
    // Turns away an announced length over 64 << 20 = 67108864 bytes before anything is taken in;
    // exactly that many still pass.
    if (length > kMost) throw rt::InvalidDataException("The answer is too long for the memory");
    DownloadBuffer::Begin(length);
  }
  bool Receive(std::span<const uint8_t> bytes) override {
    // Counts what has really come, since an announced length may be missing or wrong. With
    // 67108860 bytes held, 4 more fit and 5 are refused.
    return std::ssize(GetBytes()) + std::ssize(bytes) <= kMost && DownloadBuffer::Receive(bytes);
  }

 private:
  static constexpr int64_t kMost = 64 << 20;
};

}  // namespace

bool WebRequestDownloader::Send() {
  // End drops _webRequest, so _isDone is needed as well to keep a stopped download from being
  // started again.
  if (_webRequest || _isDone) return false;
  if (_type == DLType::Texture)
    _webRequest = rt::New<rt::WebRequest>(_url, "GET", rt::New<rt::DownloadTexture>());
  else if (_type == DLType::Audio)
    _webRequest = rt::New<rt::WebRequest>(_url, "GET", rt::New<rt::DownloadAudioClip>());
  else
    _webRequest = rt::New<rt::WebRequest>(_url, "GET", rt::New<BoundedBuffer>());
  _webRequest->SetSilenceTimeout(::ZQV::DL::defaultRequestTimeout);
  _webRequest->Send();
  return true;
}

void WebRequestDownloader::Start() {
  if (Send()) _webRequest->AddCompleted({this, &WebRequestDownloader::OnCompleted});
}

rt::Task<rt::Ref<::ZQV::DL::IDownloadDetailResult>> WebRequestDownloader::StartAsync() {
  if (Send()) {
    // End empties the member during the wait, so a local reference is awaited. A second call does
    // not get here and returns without waiting for the running download.
    rt::Ref<rt::WebRequest> request = _webRequest;
    co_await request;
    OnCompleted(request);
  }
  co_return rt::Ref(this);
}

rt::Routine WebRequestDownloader::StartRoutine() {
  if (!Send()) co_return;
  for (rt::Ref<rt::WebRequest> request = _webRequest; !_isDone;) {
    if (request->IsDone())
      OnCompleted(request);
    else
      TriggerProgress(rt::Ref(this));
    co_yield nullptr;
  }
}

void WebRequestDownloader::OnCompleted(const rt::Ref<rt::AsyncOperation>&) {
  // An aborted request may still complete after End; it leaves here, before _webRequest, null by
  // then, is used.
  if (std::exchange(_isDone, true)) return;
  auto fail = [&](ErrorType type, const char* message) { _exception = MakeDownloadError(type, message); };
  switch (_webRequest->GetResult()) {
    case rt::WebResult::ProtocolError:
      fail(ErrorType::HttpError, "http请求错误");
      break;
    case rt::WebResult::DataProcessingError:
      fail(ErrorType::ContentIncomplete, "下载内容不完整");
      break;
    case rt::WebResult::Success:
      TakeResult();
      break;
    default:
      _webRequest->HasTimedOut() ? fail(ErrorType::Timeout, "下载超时") : fail(ErrorType::NetworkError, "网络不通畅");
  }
  TriggerDone(rt::Ref(this));
  if (_callbacks.HasLivingOwner()) _callbacks.ReportDone(!_exception);
  _callbacks.Drop();
  _complete.Raise();
  _complete.Clear();
}

void WebRequestDownloader::TakeResult() {
  if (auto statistics = ::ZQV::DL::GetStatistics())
    statistics->GetOnDataTraffic().Raise(static_cast<int>(_webRequest->GetDownloadedBytes()));
  // The casts below rely on Send having chosen the handler by the same _type.
  if (_type == DLType::String)
    _resultRaw = _webRequest->GetText();
  else if (_type == DLType::Texture)
    _resultRaw = rt::Cast<rt::DownloadTexture>(_webRequest->GetHandler())->GetTexture();
  else if (_type == DLType::Audio)
    _resultRaw = rt::Cast<rt::DownloadAudioClip>(_webRequest->GetHandler())->GetClip();
  else
    _resultRaw = rt::Cast<rt::DownloadBuffer>(_webRequest->GetHandler())->TakeBytes();
}

void WebRequestDownloader::End(bool manually) {
  _stopped = manually;
  auto request = std::exchange(_webRequest, nullptr);
  _isDone = true;
  _exception = MakeDownloadError(ErrorType::Cancelled, "用户主动取消了本次下载操作。");
  if (request) request->Abort();
  TriggerDone(rt::Ref(this));
}

std::string WebRequestDownloader::GetDestinationPath() const {
  throw rt::NotSupportedException("A download into memory has no path");
}
rt::Ref<::ZQV::DL::ComplexDownloadOptions> WebRequestDownloader::GetOptions() const {
  throw rt::NotSupportedException("A download into memory has no options");
}

float WebRequestDownloader::GetProgress() const {
  if (!_webRequest) return -1;
  // A hundredth is added while it runs or after a failure, so 0.5 shows as 0.51 and 0.995 is cut
  // to 1. After a success the request's own figure stands.
  float begun = _isDone && !_exception ? 0 : 0.01f;
  return std::clamp(_webRequest->GetProgress() + begun, 0.0f, 1.0f);
}

}  // namespace ZQV::Impl::DL
