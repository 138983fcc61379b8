// How a record judges whether its sub-app is installed, up to date and playable.
#include "engine/core/Exception.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/registry/RegistryLog.h"

namespace Kestrum::Nimbo::SubAppSys {

// A string object rather than a constant, so that its address can be passed to the checkers as a
// list of one.
static const std::string commonSegment = SubAppManUtil::COMMON_SEGMENT;

// An accurate check reads the record anew, but never under a check that is going on.
class SubAppManagementData::CheckScope {
 public:
  CheckScope(SubAppManagementData& data, CheckAccuracy accuracy) : _data(data) {
    // Comes before the count goes up, so this check does not count itself as running. If the
    // refresh throws, the count is untouched and no destructor runs.
    if (accuracy == CheckAccuracy::High) data.RefreshInfo();
    ++data._runningChecks;
  }
  // Also runs when a check throws, as RequireNewStructure does, so the count cannot stay raised.
  ~CheckScope() { --_data._runningChecks; }
  CheckScope(const CheckScope&) = delete;

 private:
  SubAppManagementData& _data;
};

std::string SubAppManagementData::NameCheck(const char* check, Names segments) const {
  std::string names;
  if (segments.data()) names = ", " + Brio::KSJson::Serialize(Segments(segments.begin(), segments.end()));
  return std::string(check) + "(" + _appId + names + ") ";
}
// Throws for a missing structure as well as for an old one, so the code behind this call may use
// _structInfo without a test.
void SubAppManagementData::RequireNewStructure(const char* check, Names segments) const {
  if (!_structInfo || _structInfo->IsLegacy())
    throw rt::NotSupportedException(NameCheck(check, segments) + "旧版子包结构不支持判定");
}

// Call it after RequireNewStructure, since it does not test _structInfo itself.
bool SubAppManagementData::HasCommonSegment() const {
  auto [x2, x4] = _structInfo->GetFile2Hashes(SubAppManUtil::BuildSegmentIdentifier(commonSegment));
  return !x2.empty() && !x4.empty();
}

// Goes from the record's own evidence to the checkers: a refusal here ends the check before any
// checker is asked.
bool SubAppManagementData::CheckIsInstalled(Accuracy accuracy, SegmentsDownloadPolicy policy) {
  static constexpr const char* kCheck = "CheckIsInstalled";
  CheckScope scope(*this, accuracy.value);
  auto refuse = [this](const std::string& reason) {
    RegistryLog::Info(NameCheck(kCheck) + reason);
    return false;
  };
  if (!_exists) return refuse("子包不存在。");
  RequireNewStructure(kCheck);
  const FileHashes& hashes = GetIntegrityFileHashes();
  std::string language = ZQV::Sys::GetInfo()->GetLanguage();
  // An unfinished part has its key in the record too, so the contains() tests below would take it
  // for installed.
  if (IsUnfinished() || IsUnfinished("code") || IsUnfinished(language)) return refuse("安装或更新尚未完成");
  if (!hashes.contains("default") && !IsCurrentInPackage("default")) return refuse("default校验码不存在");

  auto lists = [](const std::vector<std::string>& texts, const std::string& text) {
    return std::ranges::find(texts, text) != texts.end();
  };
  // The language needs a hash of its own only if the structure lists it twice: for "en", as "en"
  // among the languages and as "x2_en" among the preset keys.
  if (lists(_structInfo->languages, language) && lists(_structInfo->presetFileHashKeys, "x2_" + language) &&
      !hashes.contains(language))
    return IsCurrentInPackage(language) || refuse(language + "语言校验码不存在");

  return std::ranges::all_of(_checkers, [&](auto& checker) { return checker->IsInstalled(policy, accuracy.value); });
}

// Answers are written into the caller's span, which must be as long as the segments. They start as
// false, so each early return leaves a no for every segment.
void SubAppManagementData::JudgeInstalled(Names segments, Answers answers, CheckAccuracy accuracy, bool alsoCheckBase) {
  static constexpr const char* kCheck = "CheckIsInstalled";
  CheckScope scope(*this, accuracy);
  std::ranges::fill(answers, false);
  if (!_exists) return RegistryLog::Info(NameCheck(kCheck) + "子包不存在。");
  if (alsoCheckBase && !CheckIsInstalled(accuracy, SegmentsDownloadPolicy::None)) return;
  RequireNewStructure(kCheck, segments);
  if (HasCommonSegment()) {
    // What the segments have in common comes first: without it none of them counts as installed.
    // It is asked for without a language.
    bool installed = SegmentHashExists(commonSegment, "");
    if (!installed) return;
    // Each checker gets the answer as the one before left it, and may change it in place.
    for (const auto& checker : _checkers) checker->IsInstalled({&commonSegment, 1}, {&installed, 1}, accuracy);
    if (!installed) return;
  }
  std::string language = ZQV::Sys::GetInfo()->GetLanguage();
  // The record's answers must be in place before the checkers run, as those only correct them.
  for (size_t i = 0; i < segments.size(); ++i) answers[i] = SegmentHashExists(segments[i], language);
  for (const auto& checker : _checkers) checker->IsInstalled(segments, answers, accuracy);
}

// Requires the part without a language, and the one in the given language only if the segment
// supports it. A current copy in the package is enough for either, even without an entry in the
// record.
bool SubAppManagementData::SegmentHashExists(const std::string& segment, const std::string& language) {
  auto has = [&](const std::string& part) {
    const std::string key = SubAppManUtil::BuildSegmentIdentifier(segment, part);
    return IsCurrentInPackage(key) || (GetIntegrityFileHashes().contains(key) && !IsUnfinished(key));
  };
  auto refuse = [&](const std::string& reason) {
    RegistryLog::Info("SegmentHashExists(" + _appId + ", " + segment + ") " + reason);
    return false;
  };
  if (!has("")) return refuse("片段校验码不存在");
  if (language.empty() || !SubAppManUtil::CheckSegmentSupportsLang(_structInfo, segment, language)) return true;
  return has(language) || refuse(language + "语言校验码不存在");
}

// One checker's yes is enough here, while an installation needs the consent of all those asked. A
// sub-app that does not exist needs no update, so false does not mean that it is installed.
bool SubAppManagementData::CheckNeedsUpdate(Accuracy accuracy, SegmentsDownloadPolicy policy) {
  static constexpr const char* kCheck = "CheckNeedsUpdate";
  CheckScope scope(*this, accuracy.value);
  if (!_exists) {
    RegistryLog::Info(NameCheck(kCheck) + "子包不存在。");
    return false;
  }
  RequireNewStructure(kCheck);
  return std::ranges::any_of(_checkers, [&](auto& checker) { return checker->NeedsUpdate(policy, accuracy.value); });
}

void SubAppManagementData::JudgeNeedsUpdate(Names segments, Answers answers, CheckAccuracy accuracy,
                                            bool alsoCheckBase) {
  static constexpr const char* kCheck = "CheckNeedsUpdate";
  CheckScope scope(*this, accuracy);
  std::ranges::fill(answers, false);
  if (!_exists) return RegistryLog::Info(NameCheck(kCheck) + "子包不存在。");
  // The answers stay false although the base is outdated: the sub-app has to be updated before its
  // segments. A caller that needs to tell this from "up to date" must check the base itself.
  if (alsoCheckBase && CheckNeedsUpdate(accuracy, SegmentsDownloadPolicy::None))
    return RegistryLog::Info(NameCheck(kCheck, segments) + "子包版本过低，应当先升级子包才能下载片段");
  RequireNewStructure(kCheck, segments);
  bool common = false;
  for (const auto& checker : _checkers) checker->NeedsUpdate({&commonSegment, 1}, {&common, 1}, accuracy);
  // An outdated common segment outdates them all: two segments get {true, true} without being
  // asked about.
  if (common)
    std::ranges::fill(answers, true);
  else
    for (const auto& checker : _checkers) checker->NeedsUpdate(segments, answers, accuracy);
}

// The scope spans both checks below, so they run with the count already raised. Low accuracy skips
// the look for the mark on disk.
bool SubAppManagementData::CheckPlayable(Accuracy accuracy, SegmentsDownloadPolicy policy) {
  CheckScope scope(*this, accuracy.value);
  if (accuracy.value != CheckAccuracy::Low && SubAppManUtil::HasUnsafeMark(_writableFolder, true)) {
    RegistryLog::Info("出现解压验证文件，子包" + _appId + "暂时不可玩");
    return false;
  }
  return CheckIsInstalled(accuracy, policy) && !CheckNeedsUpdate(accuracy, policy);
}

void SubAppManagementData::JudgePlayable(Names segments, Answers answers, CheckAccuracy accuracy, bool alsoCheckBase) {
  CheckScope scope(*this, accuracy);
  std::ranges::fill(answers, false);
  // The base is judged once, here. The calls below pass false so as not to repeat it for each
  // segment.
  if (alsoCheckBase && !CheckPlayable(accuracy, SegmentsDownloadPolicy::None)) return;
  JudgeInstalled(segments, answers, accuracy, false);
  // Only installed segments are asked about updates: from {true, false}, an outdated first one
  // makes {false, false}, and the second is not looked at again.
  for (size_t i = 0; i < segments.size(); ++i)
    if (answers[i]) answers[i] = !CheckNeedsUpdate(segments[i], accuracy, false);
}

// Stops at the first segment that fails. With an empty list the result is that of the base check,
// or true if that is not wanted.
bool SubAppManagementData::CheckPlayableAll(const Segments& segments, Accuracy accuracy, bool alsoCheckBase) {
  CheckScope scope(*this, accuracy.value);
  if (alsoCheckBase && !CheckPlayable(accuracy, SegmentsDownloadPolicy::None)) return false;
  return std::ranges::all_of(segments, [&](const std::string& segment) {
    return CheckIsInstalled(segment, accuracy, false) && !CheckNeedsUpdate(segment, accuracy, false);
  });
}

std::vector<bool> SubAppManagementData::AskEach(Judge judge, const Segments& segments, Accuracy accuracy,
                                                bool alsoCheckBase) {
  // A plain array, because std::vector<bool> packs its values into bits and cannot be viewed as a
  // span of bool. The judge fills it, and the copy is returned.
  auto answers = std::make_unique<bool[]>(segments.size());
  (this->*judge)(segments, {answers.get(), segments.size()}, accuracy.value, alsoCheckBase);
  return std::vector<bool>(answers.get(), answers.get() + segments.size());
}

}  // namespace Kestrum::Nimbo::SubAppSys
