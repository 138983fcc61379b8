#include "services-2d/luabundle/LuaReaders.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "services-2d/luabundle/LuaBinUtil.h"

namespace Tovu::LuaBundle {

RT_CLASS(ILuaPathLoader);
RT_CLASS(LuaBinBase, RT_BASES(ILuaPathLoader));
RT_CLASS(LuaBinCache, RT_BASES(LuaBinBase));
RT_CLASS(LuaBinStream, RT_BASES(LuaBinBase));
RT_CLASS(LuaBin, RT_BASES(LuaBinBase));
RT_CLASS(LuaDirectoryLoader, RT_BASES(ILuaPathLoader));

namespace {

constexpr int64_t kNumberSize = sizeof(int32_t);

int32_t ReadNumberAt(rt::Stream& stream, int64_t offset) {
  if (offset < 0 || offset + kNumberSize > stream.GetLength())
    throw rt::InvalidDataException("the script bundle is damaged: it has no offset " + std::to_string(offset));
  int32_t number;
  stream.SetPosition(offset);
  stream.ReadExactly({reinterpret_cast<uint8_t*>(&number), sizeof number});
  return number;
}

rt::Ref<rt::Stream> OpenBundle(const std::string& path, bool useStreamingAssetsPath, bool useStream) {
  rt::Ref<IFileOperations> files = LuaBinUtil::GetFileOps();
  if (!useStream) return rt::New<rt::MemoryStream>(files->ReadAllBytes(path, useStreamingAssetsPath));
  rt::Ref<rt::Stream> stream = files->OpenRead(path, useStreamingAssetsPath);
  if (stream->CanSeek()) return stream;
  // A compressed file of the application package can only be read from front to back.
  return rt::New<rt::MemoryStream>(stream->ReadToEnd());
}

std::span<const uint8_t> BytesOf(const rt::Ref<rt::Stream>& stream) {
  auto memory = rt::Cast<rt::MemoryStream>(stream);
  return memory ? memory->GetBytes() : std::span<const uint8_t>();
}

rt::Ref<ILuaPathLoader> Create(LuaLoadType mode, const std::string& path, bool isPacked, const char* bundleName) {
  switch (mode) {
    case LuaLoadType::Directory:
      return rt::New<LuaDirectoryLoader>(path, isPacked);
    case LuaLoadType::LuaBinSteam:
      return rt::New<LuaBinStream>(rt::Path::Combine(path, bundleName), isPacked);
    case LuaLoadType::LuaBinMemoryCache:
      return rt::New<LuaBinCache>(rt::Path::Combine(path, bundleName), isPacked);
    default:
      throw rt::ArgumentOutOfRangeException("mode", "no reader for the load type " + rt::EnumName(mode));
  }
}

}  // namespace

LuaScriptData LuaScriptData::Of(std::optional<rt::Bytes> entry) {
  if (!entry || entry->empty()) return {};
  const auto type = ESecurity(entry->front());
  if (type <= ESecurity::XXtea) entry->erase(entry->begin());
  return {std::move(entry), type};
}

void LuaBinBase::Open(rt::Ref<rt::Stream> bundle) {
  const int32_t count = ReadNumberAt(*bundle, 0);
  if (count < 0) throw rt::InvalidDataException("the script bundle is damaged: its count is negative");
  std::vector<int32_t> newOffsets, newLengths;
  for (int64_t i = 1; i <= count; ++i) newOffsets.push_back(ReadNumberAt(*bundle, i * kNumberSize));
  for (int32_t offset : newOffsets) newLengths.push_back(ReadNumberAt(*bundle, offset));
  offsets = std::move(newOffsets);
  lengths = std::move(newLengths);
  _stream = std::move(bundle);
}

int LuaBinBase::GetIndex(const std::string& luaPath) const {
  auto found = LuaFilepathDictionary.find(luaPath);
  if (found == LuaFilepathDictionary.end()) throw rt::KeyNotFoundException("the bundle has no script " + luaPath);
  return found->second;
}

void LuaBinBase::ValidateIndex(int index) const {
  if (!HasIndex(index)) throw rt::IndexOutOfRangeException("Invalid lua index: " + std::to_string(index));
}

rt::Bytes LuaBinBase::GetScriptByIndex(int index) {
  ValidateIndex(index);
  const int64_t start = offsets[index] + kNumberSize, length = lengths[index];
  if (length == 0) throw rt::InvalidDataException("Script data cannot be empty.");
  rt::Ref<rt::Stream> stream = GetStream();
  if (length < 0 || start + length > stream->GetLength())
    throw rt::EndOfStreamException("Failed to read bytes at offset " + std::to_string(start));
  rt::Bytes entry(length);
  stream->SetPosition(start);
  stream->ReadExactly(entry);
  return entry;
}

std::optional<rt::Bytes> LuaBinBase::GetScriptByPath(const std::string& luaPath) {
  return GetScriptByIndex(GetIndex(luaPath));
}

void LuaBinBase::Dispose() {
  offsets.clear();
  lengths.clear();
  LuaFilepathDictionary.clear();
  if (auto stream = std::exchange(_stream, nullptr)) stream->Close();
}

LuaBinCache::LuaBinCache(const std::string& path, bool useStreamingAssetsPath) {
  Open(OpenBundle(path, useStreamingAssetsPath, false));
}

std::span<const uint8_t> LuaBinCache::GetBinaryData() const { return BytesOf(_stream); }

LuaBinStream::LuaBinStream(const std::string& path, bool useStreamingAssetsPath) {
  Open(OpenBundle(path, useStreamingAssetsPath, true));
}

void LuaBin::ReadBinaryData(const std::string& path, const std::string& fileName, bool isPacked, bool useStream) {
  const std::string file = rt::Path::Combine(path, fileName.empty() ? LuaBinUtil::OLD_FILE_NAME : fileName);
  Open(OpenBundle(file, isPacked, useStream));
  filePath = file;
  useStreamingAssetsPath = isPacked;
  if (useStream) std::exchange(_stream, nullptr)->Close();
}

std::span<const uint8_t> LuaBin::GetBinaryData() const { return BytesOf(_stream); }

void LuaBin::ValidateIndex(int index) const {
  if (!HasIndex(index)) throw rt::ArgumentOutOfRangeException("index");
}

rt::Ref<rt::Stream> LuaBin::GetStream() {
  return _stream ? _stream : OpenBundle(filePath, useStreamingAssetsPath, true);
}

std::optional<rt::Bytes> LuaDirectoryLoader::GetScriptByPath(const std::string& luaPath) {
  const std::string path = rt::Path::CombineInside(rootPath, luaPath);
  rt::Ref<IFileOperations> files = LuaBinUtil::GetFileOps();
  if (_isDisposed || !files->FileExists(path, useStreamingAssets)) return std::nullopt;
  return files->ReadAllBytes(path, useStreamingAssets);
}

void LuaDirectoryLoader::Dispose() {
  _isDisposed = true;
  LuaFilepathDictionary.clear();
}

rt::Ref<ILuaPathLoader> LuaLoaderFactory::CreateLoader(LuaLoadType mode, const std::string& path, bool isPacked) {
  return Create(mode, path, isPacked, LuaBinUtil::LUA_BIN_NAME);
}

rt::Ref<ILuaPathLoader> LuaLoaderFactory::CreateLoaderV102(LuaLoadType mode, const std::string& path, bool isPacked) {
  return Create(mode, path, isPacked, LuaBinUtil::OLD_FILE_NAME);
}

}  // namespace Tovu::LuaBundle
