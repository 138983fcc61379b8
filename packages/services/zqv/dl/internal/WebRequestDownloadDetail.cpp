#include "services/zqv/dl/internal/WebRequestDownloadDetail.h"

#include <map>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/tasks/Time.h"
#include "foundation/ksjson/KSJson.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/common/DownloadTokens.h"
#include "services/zqv/dl/http/DownloadRun.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"

namespace ZQV::Impl::DL {

RT_CLASS(WebRequestDownloadDetail, RT_BASES(BasicDownloadDetail));

using ::Kestrum::Nimbo::Product::Analytics;
using ErrorType = ::ZQV::DL::ErrorType;

namespace {

// The running downloads by address and destination.
std::map<std::pair<std::string, std::string>, rt::Ref<WebRequestDownloadDetail>> running;

// How long a transfer has until its speed is looked at. Slow networks get more each time.
float slowCheckTime = 5;
constexpr float maxSlowCheckTime = 20;
constexpr double SLOW_BYTES_PER_SEC = 50000;

std::string GetDns() {
  std::optional<std::string> text;
  bool answered = ::ZQV::Request::Route("kestrum://custom/getDns", text);
  return answered && text && !text->empty() ? *text : "无法获取dns";
}

}  // namespace

WebRequestDownloadDetail::WebRequestDownloadDetail(std::string url, std::string destinationPath,
                                                   rt::Ref<::ZQV::DL::ComplexDownloadOptions> options)
    : _url(std::move(url)), _destinationPath(std::move(destinationPath)), _options(std::move(options)) {}

WebRequestDownloadDetail::~WebRequestDownloadDetail() = default;

rt::Ref<WebRequestDownloadDetail> WebRequestDownloadDetail::FindRunning(const std::string& url,
                                                                        const std::string& destinationPath) {
  const auto found = running.find({url, destinationPath});
  return found == running.end() ? nullptr : found->second;
}

void WebRequestDownloadDetail::Start(rt::CancelToken cancellationToken) {
  if (_run || _isDone) return;
  _infoStartTime = rt::DateTime::Now();
  _speedCheckTime = slowCheckTime;
  auto tokens =
      rt::New<DownloadTokens>(std::move(cancellationToken), static_cast<int>(::ZQV::DL::defaultRequestTimeout * 1000));
  const DownloadOrder order{.url = _url, .destPath = _destinationPath, .options = _options, .isStrict = false};
  _run = rt::New<DownloadRun>(order, tokens, false);
  Run().Forget();
}

rt::Task<> WebRequestDownloadDetail::Run() {
  std::exception_ptr failure;
  try {
    if (!running.try_emplace({_url, _destinationPath}, this).second)
      throw rt::InvalidOperationException("不允许添加重复的下载条目! url: " + _url + ", path: " + _destinationPath);
    co_await _run->Run({this, &WebRequestDownloadDetail::OnFound}, {this, &WebRequestDownloadDetail::Poll});
  } catch (...) {
    failure = Explain(std::current_exception());
  }
  Done(failure);
}

void WebRequestDownloadDetail::OnFound(const rt::WebRequest& answer, RemoteFile& file) {
  if (!file.IsResumable() && _options->WantsRanges())
    ::ZQV::Log::Warning("服务端不支持断点续传和多线程下载功能 for: " + _url);
  _options->OutputInfo = {file.eTag, file.size};
  _infoResponseCode = answer.GetResponseCode();
  for (auto& [name, value] : answer.GetResponseHeaders()) _infoHeader[name] = value;
  TriggerProgress(rt::Ref(this));
}

void WebRequestDownloadDetail::Poll() {
  TriggerProgress(rt::Ref(this));
  _callbacks.ReportProgress(GetProgress());
  if (_isDone || !IsTooSlow()) return;
  slowCheckTime = std::min(slowCheckTime * 2, maxSlowCheckTime);
  Done(MakeDownloadError(ErrorType::TooSlow, "下载速度缓慢"));
}

bool WebRequestDownloadDetail::IsTooSlow() {
  const std::optional<double> share = _run->GetTransferred();
  // Once all is there, the parts are joined and checked.
  if (_options->MayBeSlow || _isSpeedChecked || !share || GetProgress() >= 1) return false;
  const double now = rt::Time::GetUnscaledTime();
  if (!_speedCheckBegun) _speedCheckBegun = now;
  if (now - *_speedCheckBegun < _speedCheckTime) return false;
  _isSpeedChecked = true;
  return *share * static_cast<double>(_options->OutputInfo.ContentLength) / _speedCheckTime < SLOW_BYTES_PER_SEC;
}

std::exception_ptr WebRequestDownloadDetail::Explain(const std::exception_ptr& failure) const {
  if (rt::IsError<::ZQV::DL::DownloadErrorException>(failure)) return failure;
  if (!rt::IsError<rt::OperationCanceledException>(failure))
    return MakeDownloadError(ErrorType::InternalError, rt::MessageOf(failure), failure);
  // Without anybody's order it is the server's silence that has ended it.
  if (!_run->GetTokens().GetOperatorToken().IsCancelled())
    return MakeDownloadError(ErrorType::Timeout, "下载超时", failure);
  std::string trace;
  rt::WithError<rt::Exception>(failure, [&](const rt::Exception& error) { trace = error.GetStackTrace(); });
  return MakeDownloadError(ErrorType::Cancelled, "下载任务被主动或被动取消： " + rt::MessageOf(failure) + "\n" + trace,
                           failure);
}

void WebRequestDownloadDetail::Done(std::exception_ptr exception) {
  if (std::exchange(_isDone, true)) return;
  _exception = std::move(exception);
  rt::Ref<::ZQV::DL::IDownloadDetail> self(this);
  // Whoever hears of the end may ask for the same file again at once, and then must not get this download.
  if (_run) _run->Stop();
  // One that was refused as a second must not take the first one away.
  if (FindRunning(_url, _destinationPath) == self) rt::TakeOutKey(running, std::pair(_url, _destinationPath));
  CollectDownloadInfo();
  _complete.Raise();
  _complete.Clear();
  if (_callbacks.HasDeadOwner()) _callbacks.Drop();
  _callbacks.ReportDone(!_exception);
  TriggerDone(self);
}

void WebRequestDownloadDetail::CollectDownloadInfo() const {
  const std::string message = _exception ? rt::MessageOf(_exception) : "";
  const bool withHeader = !_infoHeader.empty() && !message.empty();
  const double bytes =
      static_cast<double>(_options->OutputInfo.ContentLength) * (_run ? _run->GetTransferred().value_or(0) : 0);
  rt::OrderedMap<std::string, rt::Box> record{
      {"url", _url.substr(0, _url.find('?'))},
      {"code", _infoResponseCode},
      {"header", withHeader ? ::Kestrum::Brio::KSJson::Serialize(_infoHeader) : std::string()},
      {"size", static_cast<int64_t>(std::clamp(bytes, 0.0, 9e18))},
      {"latency", static_cast<int>((rt::DateTime::Now() - _infoStartTime).GetTotalMilliseconds())},
      {"message", message},
      {"dns", GetDns()},
      {"type", "res"}};
  Analytics::GetQastel()->Record("netDataRecord", record);
}

float WebRequestDownloadDetail::GetProgress() const {
  if (_isDone) return _exception ? 0 : 1;
  return _run ? _run->GetProgress() : 0;
}

int WebRequestDownloadDetail::GetHttpCode() const {
  const int code = _run ? _run->GetHttpCode() : 0;
  return code ? code : -1;
}

void WebRequestDownloadDetail::Stop() {
  _stopped = true;
  Done(MakeDownloadError(ErrorType::Cancelled, "下载被取消"));
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { slowCheckTime = 5; });

}  // namespace ZQV::Impl::DL
