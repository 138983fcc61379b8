/*
 * Settles where a film lies and opens a reader on it. At() completes relative paths once the app's
 * folders are set. A film on the web needs its bytes filled in first; Open() then gives the film
 * module a size and a read function, over memory or over a file's stream.
 */
#include "engine/video/internal/FilmSource.h"

#include <dlfcn.h>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

// It lies beside the engine's library.
auto LoadModule() {
  Dl_info engine;
  // The address of a function of this library tells which file the library was loaded from.
  dladdr(reinterpret_cast<void*>(&FilmSource::At), &engine);
  const std::string path = Path::Combine(Path::GetDirectoryName(engine.dli_fname), "libkestrum-codec.so");
  void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  void* entry = module ? dlsym(module, "KestrumOpenFilm") : nullptr;
  if (!entry) throw FileLoadException(dlerror());
  return reinterpret_cast<decltype(&KestrumOpenFilm)>(entry);
}

FilmBytes FromMemory(std::shared_ptr<const std::vector<uint8_t>> bytes) {
  return {int64_t(bytes->size()), [bytes](int64_t position, std::span<uint8_t> buffer) {
            // Near the end it copies less: of 100 bytes, position 90 and a buffer of 32 give 10.
            const size_t count = std::min(buffer.size(), bytes->size() - size_t(position));
            std::copy_n(bytes->begin() + position, count, buffer.begin());
            return count;
          }};
}

FilmBytes FromFile(const std::string& address) {
  const Ref<Stream> file = FileAddress(address).OpenRead();
  // Reads come at chosen positions, so a stream that cannot seek is taken into memory whole.
  if (!file->CanSeek()) return FromMemory(std::make_shared<std::vector<uint8_t>>(file->ReadToEnd()));
  return {file->GetLength(), [file](int64_t position, std::span<uint8_t> buffer) {
            file->SetPosition(position);
            return file->Read(buffer);
          }};
}

}  // namespace

FilmSource FilmSource::At(const std::string& pathOrAddress) {
  FilmSource source{pathOrAddress};
  if (!source.IsOnWeb() && !FileAddress::IsFile(source.name) && !Path::IsAbsolute(source.name) && AppFolders::AreSet())
    source.name = Path::Combine(AppFolders::GetPersistentData(), source.name);
  return source;
}

bool FilmSource::IsOnWeb() const {
  return !bytes && (StartsWithIgnoringCase(name, "http://") || StartsWithIgnoringCase(name, "https://"));
}

std::unique_ptr<FilmReader> FilmSource::Open() const {
  const FilmBytes content = bytes ? FromMemory(bytes) : FromFile(name);
  // Runs once even when several threads arrive together; if loading throws, the next call tries
  // again.
  static const auto open = LoadModule();
  return std::unique_ptr<FilmReader>(open(content));
}

}  // namespace rt
