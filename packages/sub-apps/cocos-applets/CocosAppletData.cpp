/*
 * Reads one applet's state from disk, judges whether it is installed and current, and puts a newly
 * unpacked version in its place. RefreshInfo fills Exists and Manifest, and the update check works
 * from those values, so a refresh has to come first. A new version waits under "_next" until its
 * manifest is written there; from then on it is committed, and its files are moved before its
 * manifest. A move that was cut short is taken up again by a later refresh.
 */
#include "sub-apps/cocos-applets/CocosAppletData.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Json.h"
#include "engine/text/Regex.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/cocos-applets/CocosAppletsMan.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::CocosApplets {

using ::ZQV::Log;

namespace {

// Needs CocosAppletsMan::Logger, which the constructor checks before the first message is written.
void Info(const std::string& text) { CocosAppletsMan::Logger->Info(text); }

std::string ManifestIn(const std::string& folder) { return rt::Path::Combine(folder, "manifest.dat"); }
std::string ToText(const CocosAppletManifest& manifest) { return rt::ToJson(manifest) + "\n"; }

// It is complete once its manifest is there.
std::string NextIn(const std::string& folder) { return rt::Path::Combine(folder, "_next"); }
// The files have a folder of their own so that the next version's manifest is not moved along with
// them.
std::string NextFilesIn(const std::string& folder) { return rt::Path::Combine(NextIn(folder), "files"); }
bool HasNext(const std::string& folder) { return rt::File::Exists(ManifestIn(NextIn(folder))); }

// The order matters. The manifest moves after the files, so HasNext stays true while any file may
// still be missing and the move can be repeated. If the manifest went first, a half-moved applet
// could pass for a whole one.
void MoveNext(const std::string& folder) {
  SubAppSys::PreparedUpdate::MoveFiles(NextFilesIn(folder), folder);
  rt::File::Move(ManifestIn(NextIn(folder)), ManifestIn(folder), true);
  rt::Directory::Delete(NextIn(folder));
}

}  // namespace

std::string Util::GetDirRes() { return "res/img/" + rt::ToLower(GetFidelityString()); }

std::string Util::GetLang() {
  const std::string language = ::ZQV::Sys::GetInfo()->GetLanguage();
  // The code must match exactly. One with a region, such as "pt-BR", is not in the list and gives
  // "en".
  return std::ranges::count(DIR_LANGS, language) ? language : DIR_LANGS[0];
}

std::string Util::GetFidelityString() {
  if (!Zaziv::DidavUrezi::IsIphone()) return "X2";
  static const rt::Regex model(R"((i[a-zA-Z]+)\s*(\d+),(\d+))");
  const auto match = model.Match(rt::Device::Get().model);
  const bool isTablet = match && rt::EqualsIgnoringCase(match->groups[1], "ipad");
  // "iPad6,3" gives the groups "iPad", "6" and "3", and 6 > 5 makes it "X4". "iPad5,4" stays at
  // "X2", and so does "iPhone15,2", which is no tablet.
  return isTablet && rt::TryParse<int32_t>(match->groups[2]) > 5 ? "X4" : "X2";
}

std::optional<std::string> CocosAppletManifest::GetLangFileHash(const std::string& lang) const {
  const auto entry = std::ranges::find(langFileHashes, lang, &LangFileHash::lang);
  return entry == langFileHashes.end() ? std::nullopt : std::optional(entry->hash);
}

// Overwrites the entry of a known language, so that setting hashes through here keeps one entry
// per language. GetLangFileHash would only ever see the first of two.
void CocosAppletManifest::SetLangFileHash(const std::string& lang, const std::string& hash) {
  const auto entry = std::ranges::find(langFileHashes, lang, &LangFileHash::lang);
  if (entry == langFileHashes.end())
    langFileHashes.push_back({lang, hash});
  else
    entry->hash = hash;
}

CocosAppletData::CocosAppletData(std::string id) : Id(std::move(id)) {
  if (Id.empty()) throw rt::ArgumentNullException("id");
  // Id becomes part of paths in which files are moved and deleted, so it must be a plain folder
  // name.
  if (!SubAppSys::SubAppManUtil::IsFolderName(Id)) throw rt::ArgumentException("no applet can be named " + Id, "id");
  if (!CocosAppletsMan::Logger) throw rt::InvalidOperationException("CocosAppletsMan is not set up");
  // Must be set before RefreshInfo, which reads from this folder at once.
  WritableFolder = rt::Path::Combine(CocosAppletsMan::RootDataFolder, Id);
  RefreshInfo(RefreshFlag::All);
}

std::string CocosAppletData::GetManifestPath() const { return ManifestIn(WritableFolder); }

bool CocosAppletData::IsBusy() const {
  // FolderWork is empty until some work has been started, hence the first test.
  return (FolderWork && !FolderWork.IsCompleted()) || SubAppSys::FolderChange::IsGoingOn(WritableFolder);
}

void CocosAppletData::RefreshInfo(RefreshFlag flag) {
  auto has = [&](RefreshFlag bit) { return (int32_t(flag) & int32_t(bit)) != 0; };
  Info("开始读取cocos子包信息：" + Id);
  // Without BasicInfo nothing is looked at, and Exists keeps its last value.
  if (!has(RefreshFlag::BasicInfo)) return;
  Exists = false;
  // What was known of deleted files must not get into the next manifest.
  if (has(RefreshFlag::Manifest)) Manifest = {};
  if (!rt::Directory::Exists(WritableFolder)) return;
  Info("cocos子包：" + Id + "文件夹存在");
  // Finishes a replacement that was cut short, unless other work is using the folder. If the
  // manifest does not get moved, HasNext remains true and isHalfReplaced below rules this copy
  // out.
  if (HasNext(WritableFolder) && !IsBusy()) rt::Guarded([&] { MoveNext(WritableFolder); });
  // Without the Manifest flag the file is not read, and the manifest in memory is taken as good.
  const bool isRecorded = !has(RefreshFlag::Manifest) || ReadManifest();
  // The files lie one level deeper, in a second folder of the same name: for "shop" the scripts
  // are in "shop/shop/src" under the root.
  const bool hasKeyFolders = HasKeyFolders(rt::Path::Combine(WritableFolder, Id));
  const bool isHalfReplaced = HasNext(WritableFolder) || SubAppSys::SubAppManUtil::HasUnsafeMark(WritableFolder, false);
  // A copy that came with the application makes up for a folder that is incomplete or half
  // replaced.
  Exists = (isRecorded && hasKeyFolders && !isHalfReplaced) || CheckInstallPlayable();
  Info(rt::Format("cocos子包：{0}存在性判定结果：{1}", Id, Exists));
}

bool CocosAppletData::ReadManifest() {
  if (!rt::File::Exists(GetManifestPath())) {
    Info("cocos子包：" + Id + " manifest文件不存在");
    return false;
  }
  Info("cocos子包：" + Id + " 开始读取manifest");
  const std::string text = rt::File::ReadAllText(GetManifestPath());
  Info("manifest内容：" + text);
  try {
    // When parsing throws, the assignment does not happen. Manifest stays as RefreshInfo has reset
    // it, with version 0, so the damaged file ends in false below.
    Manifest = rt::FromJson<CocosAppletManifest>(text);
  } catch (const rt::FormatException& error) {
    CocosAppletsMan::Logger->Warning(GetManifestPath() + " is damaged: " + error.GetMessage());
  }
  return Manifest.appletVersion > 0;
}

bool CocosAppletData::HasKeyFolders(const std::string& parent) const {
  // Both folders are required, and the first one missing ends the search. The picture folder
  // depends on the device, so an applet that has only "res/img/x2" fails on a device that wants
  // "res/img/x4".
  for (const std::string& name : {Util::GetDirRes(), std::string(Util::DIR_SRC)}) {
    const std::string folder = rt::Path::Combine(parent, name);
    if (rt::Directory::Exists(folder)) continue;
    Info("cocos子包：" + Id + "关键文件夹不存在：" + folder);
    return false;
  }
  return true;
}

bool CocosAppletData::CheckInstallPlayable() const { return HasKeyFolders("subapp/" + Id); }

CocosAppletData::RefreshFlag CocosAppletData::GetRefreshFlagByAccuracy(CheckAccuracy accuracy) {
  if (accuracy == CheckAccuracy::High) return RefreshFlag::All;
  // Low and Medium both come out here, as 1 | 2 = 3.
  return RefreshFlag(int32_t(RefreshFlag::BasicInfo) | int32_t(RefreshFlag::Manifest));
}

bool CocosAppletData::CheckIsInstalled(CheckAccuracy accuracy) {
  RefreshInfo(GetRefreshFlagByAccuracy(accuracy));
  // What the store has delivered counts as installed whatever the refresh has found. Manifest is
  // not filled in by this, so its version may still be 0.
  if (::Tovu::E3D::GoogleGAD::GoogleAssetDelivery::IsInstallDownload(Id)) {
    Exists = true;
    Log::Warning("Cocos:谷歌内置");
  }
  Info(rt::Format("cocos子包：{0} CheckIsInstalled: {1}", Id, Exists));
  return Exists;
}

bool CocosAppletData::CheckNeedsUpdate() const {
  // A missing applet is not an outdated one. Callers who need to tell the two apart must look at
  // Exists as well.
  if (!Exists) {
    Info("cocos子包：" + Id + " CheckNeedsUpdate1: 子包不存在");
    return false;
  }
  const auto update = CocosAppletsMan::GetService()->GetUpdateInfo(Id);
  Info(rt::Format("cocos子包：{0} CheckNeedsUpdate Data != null: {1}", Id, update.has_value()));
  // As long as the server has said nothing about the applet, it counts as current and stays
  // playable.
  if (!update) return false;
  bool isOld = false;
  if (const auto& main = update->packageFileInfo) {
    Info("cocos子包：" + Id + " CheckNeedsUpdate mainFile md5 " + Manifest.mainFileHash +
         ", updateFile md5: " + main->fileMD5);
    isOld = !rt::EqualsIgnoringCase(Manifest.mainFileHash, main->fileMD5);
  }
  if (const auto& language = update->langFileInfo) {
    const std::string hash = Manifest.GetLangFileHash(language->lang).value_or("");
    Info("cocos子包：" + Id + " CheckNeedsUpdate langFile md5 " + hash + ", updateLangFile md5: " + language->fileMD5);
    // One changed archive is enough. If the main hashes agree, isOld is still false here, and a
    // different language hash turns it to true.
    isOld = isOld || !rt::EqualsIgnoringCase(hash, language->fileMD5);
  }
  return isOld;
}

bool CocosAppletData::CheckPlayable() {
  // CheckIsInstalled comes first because it refreshes the Exists and Manifest that
  // CheckNeedsUpdate reads.
  if (CheckIsInstalled(CheckAccuracy::Medium)) return !CheckNeedsUpdate();
  Info("cocos子包：" + Id + " CheckPlayable1: 子包不存在");
  return false;
}

std::string CocosAppletData::GetNextFolder() const { return NextFilesIn(WritableFolder); }

// If the next version was not yet committed, no file of it has been moved and the installed one is
// left alone. Otherwise both manifests go, and the applet has to be installed again.
void CocosAppletData::DropNext() const {
  const std::string next = NextIn(WritableFolder);
  if (HasNext(WritableFolder)) {
    // A part of it may have taken its place already, so the installed one is not whole either.
    rt::File::Delete(GetManifestPath());
    // Goes before the rest of the folder, so that a deletion cut short leaves no manifest vouching
    // for files that are gone.
    rt::File::Delete(ManifestIn(next));
  }
  rt::Directory::Delete(next);
}

rt::Task<> CocosAppletData::TakeNext(const CocosAppletManifest& manifest) {
  rt::Directory::Create(GetNextFolder());
  // Writing this manifest is the commit, so everything must have been unpacked into GetNextFolder
  // before the call. It happens on the caller's thread; only the move runs on a worker.
  rt::File::ReplaceAllText(ManifestIn(NextIn(WritableFolder)), ToText(manifest));
  // The worker gets a copy of the path and not this, so it does not depend on the record staying
  // alive. Keeping the task in FolderWork makes IsBusy true, which stops a refresh from moving the
  // same files.
  return FolderWork = rt::RunOnWorker([folder = WritableFolder] { MoveNext(folder); });
}

bool CocosAppletData::SaveManifest() const {
  Info("cocos子包：" + Id + "正在保存manifest");
  try {
    rt::Directory::Create(WritableFolder);
    rt::File::ReplaceAllText(GetManifestPath(), ToText(Manifest));
    return true;
  } catch (const rt::IOException& error) {
    const ::ZQV::LoggedError logged{std::current_exception()};
    // Errors whose message speaks of the disk are logged as information, others as errors. The
    // caller gets false for both.
    if (error.GetMessage().find("disk") != std::string::npos)
      Log::Info(logged);
    else
      Log::Error(logged);
    return false;
  }
}

RT_CLASS(CocosAppletManifest::LangFileHash, RT_FIELD(lang), RT_FIELD(hash));
RT_CLASS(CocosAppletManifest, RT_FIELD(id), RT_FIELD(appletVersion), RT_FIELD(mainFileHash), RT_FIELD(langFileHashes));
RT_CLASS(CocosAppletData);

}  // namespace Kestrum::Nimbo::CocosApplets
