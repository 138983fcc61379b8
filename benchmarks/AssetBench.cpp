/*
 * Reads the same 1,000 assets in three ways: from files of their own with open, fstat and read,
 * through a BundleFile entry by entry, and through AssetBundle as typed TextAssets. All three take
 * names, paths and the total size from one shared Content, so their bytes per second can be set
 * side by side. Opening the file or bundle is part of the timed loop, while writing the content is
 * not.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "benchmarks/Allocations.h"
#include "engine/assets/AssetBundle.h"
#include "engine/assets/BundleFile.h"
#include "engine/assets/TextAsset.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"

// A bundle of 1,000 assets, opened and read, against plain calls that read the same bytes.
namespace {

constexpr int kAssets = 1000;

// The same assets in a bundle and as files of their own.
class Content {
 public:
  // The process id keeps the folders of runs at the same time apart.
  Content() : _folder("/tmp/kestrum-bench-" + std::to_string(getpid())) {
    rt::Directory::Create(_folder);
    std::vector<rt::AssetToPack> assets;
    for (int i = 0; i < kAssets; ++i) {
      // Sizes run through 2,000 to 13,999 bytes and wrap: i = 324 gives 2,000 + 11,988 = 13,988,
      // and i = 325 gives 12,025 % 12,000 = 25, so 2,025.
      rt::Bytes bytes(size_t(2000 + i * 37 % 12000));
      for (size_t b = 0; b < bytes.size(); ++b) bytes[b] = uint8_t(b * 31 + size_t(i));
      size += int64_t(bytes.size());
      names.push_back("texts/" + std::to_string(i) + ".txt");
      files.push_back(_folder + "/" + std::to_string(i));
      rt::File::WriteAllBytes(files.back(), bytes);
      // Must come last in the loop, because the bytes are moved away here after they were counted
      // and written to the plain file.
      assets.push_back({names.back(), "rt.TextAsset", std::move(bytes)});
    }
    bundle = _folder + "/texts.bundle";
    rt::File::WriteAllBytes(bundle, rt::PackBundle("bench", std::move(assets)));
  }
  ~Content() { rt::Directory::Delete(_folder); }

  std::vector<std::string> names, files;
  std::string bundle;
  int64_t size = 0;

 private:
  std::string _folder;
};

const Content& GetContent() {
  // Built at the first call, which each benchmark makes ahead of its timed loop. The destructor
  // deletes the folder when the process exits.
  static const Content content;
  return content;
}

void ReadPlainFiles(benchmark::State& state) {
  const Content& content = GetContent();
  for (auto _ : state) {
    for (const std::string& path : content.files) {
      int file = open(path.c_str(), O_RDONLY);
      struct stat info;
      fstat(file, &info);
      std::vector<uint8_t> bytes(size_t(info.st_size));
      benchmark::DoNotOptimize(read(file, bytes.data(), bytes.size()));
      close(file);
    }
  }
  state.SetBytesProcessed(state.iterations() * content.size);
}
BENCHMARK(ReadPlainFiles)->Unit(benchmark::kMicrosecond);

void ReadBundle(benchmark::State& state) {
  const Content& content = GetContent();
  for (auto _ : state) {
    rt::BundleFile bundle(content.bundle, rt::ByteSource::Open(content.bundle));
    for (const std::string& name : content.names) {
      // A new buffer for each asset, like the new vector in ReadPlainFiles, so both pay for their
      // memory.
      rt::Bytes bytes;
      benchmark::DoNotOptimize(bundle.Read(bundle.Find(name)[0], bytes).data());
    }
  }
  state.SetBytesProcessed(state.iterations() * content.size);
}
BENCHMARK(ReadBundle)->Unit(benchmark::kMicrosecond);

void LoadBundleAssets(benchmark::State& state) {
  const Content& content = GetContent();
  for (auto _ : state) {
    auto bundle = rt::AssetBundle::Load(content.bundle);
    for (const std::string& name : content.names) benchmark::DoNotOptimize(bundle->LoadAsset<rt::TextAsset>(name));
    bundle->Unload(true);
  }
  state.SetBytesProcessed(state.iterations() * content.size);
}
BENCHMARK(LoadBundleAssets)->Unit(benchmark::kMicrosecond);

}  // namespace
