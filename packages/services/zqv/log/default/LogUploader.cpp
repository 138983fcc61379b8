/*
 * Collects log entries in memory and at intervals posts them as one batch to a log server, or
 * appends them to files on disk when the server cannot be used or the post fails. Entries come
 * from loggers through AddEntry and from the engine's log through OnEngineLogReceived, which
 * merges the echo of a logger's own line into its entry. Initialize opens the collection and adds
 * the script that begins the uploads once the app has started. Taking the entries empties the
 * list, so a batch that cannot be posted has to be written to disk or it is gone.
 */
#include "services/zqv/log/default/LogUploader.h"

#include <algorithm>
#include <mutex>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Letters.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Preferences.h"
#include "engine/device/Shell.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/net/WebRequest.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/GuardedAsync.h"
#include "engine/tasks/Threads.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Log::Default {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonOptions;
using ::Kestrum::Nimbo::AppStarter::AppStartupSystem;
using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::CoreObject;
using ::ZQV::Cheat;
using ::ZQV::Sys;

namespace {

using Entries = std::vector<LogEntry>;

// Nothing may log while holding it: the engine's log calls OnEngineLogReceived at once, which
// takes the same mutex, and a std::mutex cannot be locked twice by one thread.
std::mutex lock;                  // of the entries
std::optional<Entries> _entries;  // none while nothing is collected
bool _noContentTrucating = false;
std::mutex fileLock;  // of the files and their index
int32_t _localFilePartIndex = 0;
// A complaint about the server's reply is not collected: it would be posted, and draw the next one, for ever.
thread_local bool isCheckingReply = false;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  // The server address and the part index are cleared here and not in ClearEverything, since
  // Initialize calls that too and would lose the address.
  LogUploader::ClearEverything();
  LogUploader::LOG_SERVER.clear();
  _localFilePartIndex = 0;
});

const std::string& GetRunId() {
  // Set by the first call and the same until the process ends, so posts, file names and the view
  // page all carry one id.
  static const std::string id = rt::DateTime::Now().ToText("yyyy_MM_dd_HH_mm_ss");
  return id;
}

std::string GetFolder() {
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), LogUploader::LOCAL_STORAGE_DIR);
}

// Returns the length of the rich-text tag at the start of the text, or 0.
size_t MeasureTag(std::string_view text) {
  const char *at = text.data() + (text.starts_with("</") ? 2 : 1), *end = text.data() + text.size();
  const std::string_view name(at, end);
  if (!name.starts_with('b') && !name.starts_with('i') && !name.starts_with("size") && !name.starts_with("color"))
    return 0;
  // Steps over the name to an optional equals sign and value. For color=#f00 in angle brackets,
  // the opening bracket, 5 letters, the equals sign, 4 characters and the closing bracket add up
  // to 12. A space ends the search with 0, so a bracket before "b && c" in ordinary text is kept.
  at += name.starts_with("size") ? 4 : name.starts_with("color") ? 5 : 1;
  if (at < end && *at == '=') ++at;
  while (at < end) {
    const char32_t c = rt::NextCharacter(at, end);
    if (c == '>') return size_t(at - text.data());
    if (!rt::IsLetterOrDigit(c) && std::u32string_view(U"_#'\"").find(c) == std::u32string_view::npos) break;
  }
  return 0;
}

std::string ProcessEntryContent(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    if (const size_t tag = text[i] == '<' ? MeasureTag(text.substr(i)) : 0)
      i += tag - 1;
    else
      plain += text[i];
  }
  // Pairs go first; replacing single "\r" before them would turn "\r\n" into two line breaks.
  return rt::Replace(rt::Replace(plain, "\r\n", "\n"), "\r", "\n");
}

// Tells whether the engine's log only repeats what a logger has entered already.
bool IsEcho(std::string_view message, rt::LogType type, const LogEntry& entry) {
  if (type == rt::LogType::Exception && entry.Level == LogLevel::Exception) return entry.Content.starts_with(message);
  // DefaultLogger puts the tag before the content, while the entry holds them apart: "Music: hi"
  // is compared as "hi".
  if (!entry.Tag.empty() && message.starts_with(entry.Tag + ": ")) message.remove_prefix(entry.Tag.size() + 2);
  return rt::EqualsIgnoringCase(rt::SliceUnits(message, 0, 500), rt::SliceUnits(entry.Content, 0, 500));
}

void OnEngineLogReceived(const std::string& text, const std::string& stackTrace, rt::LogType type) {
  if (isCheckingReply) return;
  const std::string message = ProcessEntryContent(text);
  const std::scoped_lock hold(lock);
  if (!_entries) return;
  // The echo comes at once, so only another thread's lines can lie in between.
  const size_t recent = std::min<size_t>(_entries->size(), 16);
  for (auto entry = _entries->rbegin(); entry != _entries->rbegin() + recent; ++entry) {
    // An entry that has a stack trace, even an empty one, has had its echo or came from the
    // engine. Skipping it lets two equal messages each find their own entry.
    if (entry->StackTrace || !IsEcho(message, type, *entry)) continue;
    entry->StackTrace = stackTrace;
    return;
  }
  const LogLevel level = type == rt::LogType::Error       ? LogLevel::Error
                         : type == rt::LogType::Warning   ? LogLevel::Warning
                         : type == rt::LogType::Exception ? LogLevel::Exception
                                                          : LogLevel::Info;
  _entries->push_back({level, "Engine", rt::DateTime::Now(), message, stackTrace});
}

Entries TakeEntries() {
  const std::scoped_lock hold(lock);
  // Leaves an empty list and not nullopt, so collecting goes on.
  return _entries ? std::exchange(*_entries, {}) : Entries();
}

void TrimFolder() {
  std::vector<std::pair<rt::DateTime, std::string>> files;
  int64_t size = 0;
  for (const std::string& file : rt::Directory::GetFiles(GetFolder(), "*", rt::Directory::Search::AllBelow)) {
    files.emplace_back(rt::File::GetLastWriteTime(file), file);
    size += rt::File::GetSize(file);
  }
  std::ranges::sort(files);
  for (const auto& [time, file] : files) {
    // The oldest files go first. With a limit of 100 and three files of 40, the total of 120
    // exceeds it, one is deleted and 80 remains.
    if (size <= LogUploader::LOCAL_DIR_SIZE) break;
    size -= rt::File::GetSize(file);
    rt::File::Delete(file);
  }
}

std::string LimitLogSize(const std::string& content) {
  if (_noContentTrucating || rt::LengthInUnits(content) <= 4000) return content;
  return rt::SliceUnits(content, 0, 4000) + "\n --- Truncated ---";
}

// Of one run, a full part and the present one stay on disk.
void AppendToPart(const std::string& name, const std::string& text) {
  const std::scoped_lock hold(fileLock);
  auto part = [&](int32_t index) { return rt::Format("{0}[part-{1}]", name, index); };
  int32_t& index = _localFilePartIndex;
  // Moves on from a part that is over the limit and deletes the one before it: with part 1 full,
  // part 0 goes and the index becomes 2. The size is checked before the append, so a part can
  // outgrow the limit by the text of one save.
  for (; rt::File::Exists(part(index)) && rt::File::GetSize(part(index)) > LogUploader::LOCAL_SINGLE_FILE_SIZE; ++index)
    if (index > 0) rt::File::Delete(part(index - 1));
  rt::Directory::Create(rt::Path::GetDirectoryName(name));
  rt::File::AppendAllText(part(index), text);
}

rt::Task<> Save(Entries entries) {
  if (entries.empty()) co_return;
  std::string text;
  for (const LogEntry& entry : entries) {
    text += rt::Format("| {0:yyyy-MM-dd HH:mm:ss} | {1} | {2} |", entry.Time,
                       rt::IsBlank(entry.Tag) ? "NOTAG" : entry.Tag, entry.LevelString());
    text += "\n" + LimitLogSize(entry.Content) + "\n" + entry.StackTrace.value_or("") + "\n\n";
  }
  // A slash in the device's model would otherwise be read as a folder.
  const std::string name = rt::Path::Combine(GetFolder(), rt::Replace(LogUploader::GetLogName(), "/", "_"));
  co_await rt::RunOnWorker([name, text = std::move(text)] { AppendToPart(name, text); });
}

void CheckReply(const rt::WebRequest& request) {
  const std::string reply = request.GetText();
  if (request.GetResponseCode() != 200)
    return rt::Log(rt::Format("日志服务器返回错误信息，code: {0}, message: {1}", request.GetResponseCode(), reply));
  const auto json = KSJson::DeserializeSafeMode(reply);
  if (const auto members = json ? json->AsDictionary() : nullptr; members && members->at("code")->AsInt() != 0)
    rt::LogError("日志文件上传错误：" + reply);
}

}  // namespace

std::string LogEntry::LevelString() const {
  // Error and Exception share the first letter E, so the latter is written as X.
  return Level == LogLevel::Exception ? "X" : rt::EnumName(Level).substr(0, 1);
}

std::string LogUploader::GetLogName() { return rt::Device::Get().model + "_" + GetRunId(); }
std::string LogUploader::GetLogUrl() {
  return LOG_SERVER + "/log/view/" + rt::Application::Get().identifier + "/" + GetLogName();
}

void LogUploader::Initialize() {
  if (rt::Application::Get().isEditor || !DidavUrezi::CheatEnabled || !CoreObject::Ins) return;
  GetRunId();
  // Takes an earlier listener away, so that a second Initialize does not have each line received
  // twice.
  ClearEverything();
  CoreObject::GetGO()->GetOrAddComponent<LogUploaderScript>();
  {
    const std::scoped_lock hold(lock);
    _entries.emplace();
  }
  _noContentTrucating = rt::Preferences::GetInt(NO_CONTENT_TRUNCATING_KEY) == 1;
  rt::AddLogListener(&OnEngineLogReceived);
  if (!rt::Directory::Exists(GetFolder())) return;
  rt::Guarded(&TrimFolder);
  rt::Log("[3D] LogUploader. Initialize Success");
}

void LogUploader::ClearEverything() {
  rt::RemoveLogListener(&OnEngineLogReceived);
  const std::scoped_lock hold(lock);
  _entries.reset();
}

void LogUploader::AddEntry(const rt::Box& content, const std::string& tag, LogLevel logLevel) {
  // The lock is held only for this test. ToString runs code of the content's type, which may
  // itself log, and so must run without it; the list is tested again afterwards because it may
  // have been dropped meanwhile.
  if (const std::scoped_lock hold(lock); !_entries) return;
  const std::string text = content.IsEmpty() ? "null" : content.ToString();
  LogEntry entry{logLevel, tag, rt::DateTime::Now(), content.Is<LoggedError>() ? text : ProcessEntryContent(text)};
  const std::scoped_lock hold(lock);
  if (_entries) _entries->push_back(std::move(entry));
}

rt::Task<> LogUploader::SaveLogsToDisk() {
  // With neither condition met, TakeEntries is not called and the entries stay in memory.
  if (DidavUrezi::CheatEnabled || Sys::GetInfo()->HasFreeDiskSpace()) co_await Save(TakeEntries());
}

// What is logged during the post waits for the next one.
rt::Task<> LogUploader::UploadEntriesAsync() {
  if (const std::scoped_lock hold(lock); !_entries) co_return;
  if (LOG_SERVER.empty() || Sys::GetInfo()->GetNetworkInfo() != Sys::NetworkInfoValue::Local)
    co_return co_await SaveLogsToDisk();
  BatchLogInfo batch{rt::Application::Get().identifier, GetRunId(), rt::Device::Get().model, TakeEntries()};
  if (batch.LogEntries.empty()) co_return;
  auto options = rt::New<KSJsonOptions>();
  options->datetimeFormat = KSJsonOptions::DateTimeFormat::Sortable;
  const std::string body = KSJson::Serialize(batch, options);
  const auto request = rt::WebRequest::Post(LOG_SERVER + "/log/send", {body.begin(), body.end()}, "application/json");
  request->SetTimeout(5);
  co_await request->Send();
  // The entries have left the list, so without this save a failed post would lose them.
  if (request->GetResult() != rt::WebResult::Success) co_return co_await Save(std::move(batch.LogEntries));
  // The flag belongs to the thread, so no co_await may come before it is cleared: the coroutine
  // could resume on another thread and leave it set here.
  isCheckingReply = true;
  rt::Guarded([&] { CheckReply(*request); });
  isCheckingReply = false;
}

void LogUploaderScript::BeginWhenStarted() {
  if (AppStartupSystem::State != AppStartupSystem::StateValue::Started)
    return CallLater({rt::WeakRef(this), &LogUploaderScript::BeginWhenStarted}, 1);
  if (const auto group = DidavUrezi::CheatEnabled ? Cheat::GetGroup(Cheat::GROUP_NIMBO) : nullptr) {
    auto openPage = [] {
      rt::Shell::Get().clipboard = LogUploader::GetLogUrl();
      rt::Shell::Get().OpenUrl(LogUploader::GetLogUrl());
    };
    constexpr const char* kKey = LogUploader::NO_CONTENT_TRUNCATING_KEY;
    group->AddCheats({Cheat::Entry::Button("在线日志", openPage),
                      Cheat::Entry::BoolField("全日志上传", rt::Preferences::GetInt(kKey) > 0,
                                              [](bool on) { rt::Preferences::SetInt(kKey, on); })});
  }
  Sys::GetInfo()->InsertDebugInfo("日志ID", LogUploader::GetLogName(), 0, "Nimbo Engine");
  CallRepeatedly({rt::WeakRef(this), &LogUploaderScript::TryUpload}, 1, INTERVAL);
}

void LogUploaderScript::TryUpload() {
  // One upload runs at a time; entries that arrive meanwhile stay in the list for a later round.
  if (_upload && !_upload.IsCompleted()) return;
  _upload = rt::GuardedAsync(&LogUploader::UploadEntriesAsync);
}

RT_CLASS(LogEntry, RT_FIELD(Level), RT_FIELD(Tag), RT_FIELD(Time), RT_FIELD(Content), RT_FIELD(StackTrace));
RT_CLASS(BatchLogInfo, RT_FIELD(AppId), RT_FIELD(Id), RT_FIELD(DeviceName), RT_FIELD(LogEntries));
RT_CLASS(LogUploaderScript, RT_BASES(rt::Behaviour));

}  // namespace ZQV::Impl::Log::Default
