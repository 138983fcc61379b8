#include "foundation/union/package-reader/PackageAssetsLoader.h"

#include "engine/assets/AssetBundle.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Archive.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/text/Json.h"
#include "engine/text/Regex.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PathHelper.h"

namespace Kestrum::Zaziv::PackageReader {

using Sampler::TimeSampler;

namespace {

constexpr const char* BASE_FILE = "base.apk";
constexpr std::string_view kAssets = "assets";
// What the system reads from the package by itself. The rest is the engine's own data.
constexpr std::string_view kSpecialFiles[] = {"brio.cfg", "automation.json"};
constexpr std::string_view kPrefixes[] = {"assets/subapp",     "assets/app-launch", "assets/hot-plugin",
                                          "assets/CommonData", "assets/E2dApp",     "assets/E2dFramework",
                                          "assets/qzv",        "assets/Worlds"};

// A read stream over an entry, with the size that the index knows.
class CustomStream : public rt::Stream {
  RT_LOCAL_OBJECT(CustomStream, rt::Stream)
  CustomStream(rt::Ref<rt::Stream> zipStream, int64_t size) : _zipStream(std::move(zipStream)), _size(size) {
    if (_zipStream.IsNull()) throw rt::NullReferenceException("zipStream");
  }
  bool CanRead() const override { return _zipStream->CanRead(); }
  bool CanWrite() const override { return _zipStream->CanWrite(); }
  bool CanSeek() const override { return _zipStream->CanSeek(); }
  int64_t GetLength() const override { return _size; }
  void SetLength(int64_t length) override { _zipStream->SetLength(length); }
  int64_t GetPosition() const override { return _zipStream->GetPosition(); }
  void SetPosition(int64_t position) override { _zipStream->SetPosition(position); }
  size_t Read(std::span<uint8_t> buffer) override { return _zipStream->Read(buffer); }
  void Write(std::span<const uint8_t> bytes) override { _zipStream->Write(bytes); }
  void Flush() override { _zipStream->Flush(); }
  void Close() override { _zipStream->Close(); }

 private:
  rt::Ref<rt::Stream> _zipStream;
  int64_t _size;
};

int Compare(std::string_view a, std::string_view b) {
  auto lower = [](unsigned char c) { return c >= 'A' && c <= 'Z' ? c + 32 : int(c); };
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
    if (int difference = lower(a[i]) - lower(b[i])) return difference;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

auto LowerBound(const std::vector<EntryInfo>& entries, std::string_view name) {
  return std::partition_point(entries.begin(), entries.end(),
                              [&](auto& entry) { return Compare(entry.fullName, name) < 0; });
}

std::string HostVersion() {
  rt::Ref<AppConfig> config = DidavUrezi::GetAppConfig();
  return config ? config->versionName : "";
}
int64_t HostPackTime() {
  rt::Ref<AppConfig> config = DidavUrezi::GetAppConfig();
  return config ? config->lastPackTime : -1;
}
std::string SystemLanguage() { return rt::EnumName(rt::Device::Get().systemLanguage); }

// The index, and the archives that are open.
class ApkImpl {
 public:
  void Initialize(const std::string& dataPath) {
    std::string cachePath = rt::Path::Combine(rt::AppFolders::GetPersistentData(), rt::AppFolders::kPackageIndex);
    std::string directory = rt::Path::GetDirectoryName(dataPath);
    if (!TryLoadCache(cachePath, directory)) Build(cachePath, directory);
  }
  const std::string& GetRoot() const { return _root; }
  const std::vector<EntryInfo>& GetEntries() const { return _cache.entryInfos; }

  const EntryInfo* Find(const std::string& path) const {
    std::string name = PathHelper::NormalizeRelativePath(path, false);
    auto at = LowerBound(_cache.entryInfos, name);
    return at != _cache.entryInfos.end() && Compare(at->fullName, name) == 0 ? &*at : nullptr;
  }

  const EntryInfo& FindOrThrow(const std::string& path) const {
    const EntryInfo* entry = Find(path);
    if (!entry) throw rt::FileNotFoundException("File not found: " + path);
    return *entry;
  }

  // The first entry below "/dir/", the number of entries when there is none.
  size_t FindDirectory(const std::string& path, std::string& directory) const {
    directory = PathHelper::NormalizeRelativePath(path, true);
    // Names that differ in letter case alone lie beside each other, so the wanted ones may not be the first.
    for (auto at = LowerBound(_cache.entryInfos, directory); at != _cache.entryInfos.end(); ++at) {
      if (at->fullName.starts_with(directory)) return at - _cache.entryInfos.begin();
      if (Compare(std::string_view(at->fullName).substr(0, directory.size()), directory) != 0) break;
    }
    return _cache.entryInfos.size();
  }

  std::string GetReadPath(const EntryInfo& entry) const {
    return "jar:file://" + _cache.zipPaths[entry.zipIndex] + "!/" + std::string(kAssets) + entry.fullName;
  }

  rt::Ref<rt::Archive> GetArchive(int zipIndex) {
    // Files are copied out on worker threads too.
    static std::mutex lock;
    std::lock_guard guard(lock);
    rt::Ref<rt::Archive>& archive = _archives[zipIndex];
    if (!archive) archive = rt::Archive::Open(_cache.zipPaths[zipIndex]);
    return archive;
  }

 private:
  bool TryLoadCache(const std::string& cachePath, const std::string& directory) {
    if (!rt::File::Exists(cachePath)) return false;
    CacheInfo cache;
    try {
      cache = rt::FromJson<CacheInfo>(rt::File::ReadAllText(cachePath));
    } catch (...) {
      // A damaged cache is as good as a stale one.
      return false;
    }
    std::string version = HostVersion();
    bool samePack = cache.lastPackTime > 0 ? cache.lastPackTime == HostPackTime() : HostPackTime() < 1;
    if (version.empty() || cache.version != version || cache.language != SystemLanguage() || !samePack ||
        cache.dataPath != directory)
      return false;
    const auto isThere = [&](const std::string& name) {
      const std::string path = directory + "/" + name;
      return rt::Path::IsFileName(name) && (rt::File::Exists(path) || rt::Directory::Exists(path));
    };
    if (!std::ranges::all_of(cache.zipPaths, isThere)) return false;
    int archives = int(cache.zipPaths.size());
    if (std::ranges::any_of(cache.entryInfos, [&](auto& e) { return e.zipIndex < 0 || e.zipIndex >= archives; }))
      return false;
    for (std::string& path : cache.zipPaths) path = directory + "/" + path;
    _cache = std::move(cache);
    _root = directory + "/" + BASE_FILE;
    TimeSampler::Log("[PKR] Cache loaded from: " + cachePath);
    return true;
  }

  void Build(const std::string& cachePath, const std::string& directory) {
    _archives.clear();
    _cache = {};
    // A folder may stand for an archive.
    std::vector<std::string> paths = rt::Directory::GetFiles(directory, "*.apk");
    for (std::string& path : rt::Directory::GetDirectories(directory, "*.apk")) paths.push_back(std::move(path));
    std::ranges::sort(paths);
    auto base = std::ranges::find_if(paths, [](auto& path) { return path.ends_with(BASE_FILE); });
    if (paths.size() == 1)
      _root = paths[0];
    else if (base != paths.end())
      _root = *base;
    for (const std::string& path : paths) Scan(path);

    _cache.version = HostVersion();
    _cache.language = SystemLanguage();
    _cache.dataPath = directory;
    _cache.lastPackTime = HostPackTime();
    CacheInfo stored = _cache;
    for (std::string& path : stored.zipPaths) path = rt::Path::GetFileName(path);
    // The index is complete in memory: a full disk only makes the next start build it again.
    rt::Guarded([&] {
      rt::File::ReplaceAllText(cachePath, rt::ToJson(stored));
      rt::Log("[PKR] Save cache to: " + cachePath);
    });
  }

  void Scan(const std::string& path) {
    rt::Ref<rt::Archive> archive = rt::Archive::Open(path);
    int zipIndex = int(_cache.zipPaths.size());
    _cache.zipPaths.push_back(path);
    _archives[zipIndex] = archive;
    const std::vector<rt::ArchiveEntry>& entries = archive->GetEntries();
    for (std::string_view name : kSpecialFiles) {
      if (auto index = archive->Find(std::string(kAssets) + "/" + std::string(name)))
        Add("/" + std::string(name), *index, entries[*index].size);
    }
    for (size_t i = 0; i < entries.size(); ++i) {
      auto isPrefix = [&](std::string_view prefix) { return entries[i].name.starts_with(prefix); };
      if (!entries[i].isFolder && std::ranges::any_of(kPrefixes, isPrefix))
        Add(entries[i].name.substr(kAssets.size()), i, entries[i].size);
    }
  }

  void Add(std::string fullName, size_t entryIndex, int64_t size) {
    auto at = LowerBound(_cache.entryInfos, fullName);
    if (at != _cache.entryInfos.end() && Compare(at->fullName, fullName) == 0)
      throw rt::InvalidOperationException("Paths duplicate! " + fullName + ", " + _cache.zipPaths.back());
    _cache.entryInfos.insert(at, {std::move(fullName), int(_cache.zipPaths.size()) - 1, int64_t(entryIndex), size});
  }

  std::string _root;
  CacheInfo _cache;
  std::map<int, rt::Ref<rt::Archive>> _archives;
};

ApkImpl s_impl;
bool _initialized = false;

std::function<bool(std::string_view)> MakeFilter(const std::string& pattern) {
  if (pattern.empty() || pattern == "*") return [](std::string_view) { return true; };
  if (pattern.find_first_of("*?") == std::string::npos)
    return [pattern](std::string_view name) { return rt::EqualsIgnoringCase(name, pattern); };
  auto regex = std::make_shared<rt::Regex>(PathHelper::WildcardToRegex(pattern), rt::Regex::kIgnoreCase);
  return [regex](std::string_view name) { return regex->IsMatch(name); };
}

// Calls `use` with the part of each entry's name that follows "/dir/".
template <class F>
void ForEachBelow(const std::string& path, F use) {
  std::string directory;
  const std::vector<EntryInfo>& entries = s_impl.GetEntries();
  size_t at = s_impl.FindDirectory(path, directory);
  if (at == entries.size()) throw rt::DirectoryNotFoundException("Directory not found: " + path);
  for (; at < entries.size() &&
         Compare(std::string_view(entries[at].fullName).substr(0, directory.size()), directory) == 0;
       ++at) {
    if (entries[at].fullName.starts_with(directory)) use(entries[at].fullName.substr(directory.size()));
  }
}

// What results begin with.
std::string CallerPath(const std::string& path) {
  std::string fixed = PathHelper::FixTrailingDirectorySeparators(path);
  return fixed == "/" ? "" : fixed;
}

}  // namespace

void PackageAssetsLoader::Initialize() {
  if (_initialized) return;
  rt::Ref<Sampler::Clocker> scope = TimeSampler::Get("[PKR] Initialize");
  s_impl.Initialize(rt::AppFolders::GetData());
  _initialized = true;
  scope->Dispose();
}

const std::string& PackageAssetsLoader::GetRoot() { return s_impl.GetRoot(); }

bool PackageAssetsLoader::FileExists(const std::string& path) { return s_impl.Find(path); }

bool PackageAssetsLoader::DirectoryExists(const std::string& path) {
  std::string directory;
  return s_impl.FindDirectory(path, directory) < s_impl.GetEntries().size();
}

ReadInfo PackageAssetsLoader::GetInfoOrThrow(const std::string& path) {
  const EntryInfo& entry = s_impl.FindOrThrow(path);
  return {s_impl.GetReadPath(entry), entry.size};
}

rt::Ref<rt::AssetBundle> PackageAssetsLoader::LoadAssetBundle(const std::string& path, uint32_t crc) {
  rt::Ref<Sampler::Clocker> scope = TimeSampler::Get("[PKR] LoadAssetBundle: " + path);
  return rt::AssetBundle::Load(GetInfoOrThrow(path).readPath, crc);
}
rt::Ref<rt::BundleRequest> PackageAssetsLoader::LoadAssetBundleAsync(const std::string& path, uint32_t crc) {
  rt::Ref<Sampler::Clocker> scope = TimeSampler::Get("[PKR] LoadAssetBundle: " + path);
  return rt::AssetBundle::LoadAsync(GetInfoOrThrow(path).readPath, crc);
}

rt::Ref<rt::Stream> PackageAssetsLoader::OpenRead(const std::string& path) {
  if (path.empty()) throw rt::ArgumentException("Empty path", "path");
  const EntryInfo& entry = s_impl.FindOrThrow(path);
  return rt::New<CustomStream>(s_impl.GetArchive(entry.zipIndex)->OpenEntry(size_t(entry.entryIndex)), entry.size);
}

void PackageAssetsLoader::CopyOut(const std::string& path, const std::string& target) {
  rt::Ref<rt::Stream> source = OpenRead(path);
  rt::Directory::Create(rt::Path::GetDirectoryName(target));
  rt::FileReplacement next(target);
  auto copy = rt::New<rt::FileStream>(next.GetPath(), rt::FileMode::Create, rt::FileAccess::Write);
  source->CopyTo(*copy);
  copy->Close();
  next.Commit();
}

std::vector<uint8_t> PackageAssetsLoader::ReadAllBytes(const std::string& path) {
  rt::Ref<rt::Stream> stream = OpenRead(path);
  std::vector<uint8_t> bytes(size_t(stream->GetLength()));
  stream->ReadExactly(bytes);
  return bytes;
}

std::istringstream PackageAssetsLoader::OpenText(const std::string& path) {
  return std::istringstream(ReadAllText(path));
}

std::string PackageAssetsLoader::ReadAllText(const std::string& path) { return rt::DecodeText(ReadAllBytes(path)); }

std::vector<std::string> PackageAssetsLoader::ReadAllLines(const std::string& path) {
  return rt::SplitLines(ReadAllText(path));
}

std::vector<std::string> PackageAssetsLoader::GetFiles(const std::string& path, const std::string& pattern,
                                                       Search option) {
  std::vector<std::string> result;
  auto accepts = MakeFilter(pattern);
  ForEachBelow(path, [&](const std::string& relative) {
    size_t slash = relative.rfind('/');
    if (slash != std::string::npos && option == Search::TopOnly) return;
    if (accepts(std::string_view(relative).substr(slash == std::string::npos ? 0 : slash + 1)))
      result.push_back(PathHelper::CombineSlash(CallerPath(path), relative));
  });
  return result;
}

std::vector<std::string> PackageAssetsLoader::GetDirectories(const std::string& path, const std::string& pattern,
                                                             Search option) {
  std::vector<std::string> result;
  auto accepts = MakeFilter(pattern);
  ForEachBelow(path, [&](const std::string& relative) {
    std::string directory = PathHelper::GetDirectoryName(relative);
    if (directory.empty() || (option == Search::TopOnly && directory.find('/') + 1 != directory.size())) return;
    size_t slash = directory.rfind('/', directory.size() - 2);
    size_t start = slash == std::string::npos ? 0 : slash + 1;
    if (!accepts(std::string_view(directory).substr(start, directory.size() - 1 - start))) return;
    std::string item = PathHelper::CombineSlash(CallerPath(path), directory);
    if (std::ranges::find(result, item) == result.end()) result.push_back(std::move(item));
  });
  return result;
}

std::string PackageAssetsLoader::GetCopies(bool isHashed) {
  return rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), rt::AppFolders::kCopies,
                           isHashed ? "__fsal__" : "__fsal/_");
}

void PackageAssetsLoader::ClearCachesFor3D(bool useCache) {
  if (useCache) return;
  for (bool isHashed : {true, false}) rt::Guarded([&] { rt::Directory::Delete(GetCopies(isHashed)); });
}

void PackageAssetsLoader::ClearEverything() {
  s_impl = {};
  _initialized = false;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &PackageAssetsLoader::ClearEverything);

RT_CLASS(EntryInfo, RT_FIELD(fullName), RT_FIELD(zipIndex), RT_FIELD(entryIndex), RT_FIELD(size));
RT_CLASS(CacheInfo, RT_FIELD(version), RT_FIELD(language), RT_FIELD(dataPath), RT_FIELD(lastPackTime),
         RT_FIELD(zipPaths), RT_FIELD(entryInfos));

}  // namespace Kestrum::Zaziv::PackageReader
