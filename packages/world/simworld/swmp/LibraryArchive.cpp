#include "world/simworld/swmp/LibraryArchive.h"

#include "engine/core/Describe.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

namespace Kestrum::Nimbo::SimWorld::SWMP {

RT_CLASS(ILibraryArchive, RT_BASES(rt::IDisposable));
RT_CLASS(LibraryArchiveVer0, RT_BASES(ILibraryArchive));
RT_CLASS(LibraryArchiveVer0::EntryHeader, RT_FIELD(offset), RT_FIELD(length));

namespace {

constexpr int kStart = ILibraryArchive::HEADER_SIZE_POS, kHeaderAt = kStart + 4;

[[noreturn]] void Refuse(std::string_view message, std::exception_ptr inner = nullptr) {
  throw SWMPLibraryException(ExceptionType::FAIL_TO_LOAD_ARCHIVE, message, inner);
}

size_t ReadUpTo(rt::Stream& stream, int64_t position, std::span<uint8_t> buffer) {
  stream.SetPosition(position);
  size_t filled = 0;
  while (filled < buffer.size()) {
    size_t count = stream.Read(buffer.subspan(filled));
    if (count == 0) break;
    filled += count;
  }
  return filled;
}

}  // namespace

SWMPLibraryException::SWMPLibraryException(SWMP::ExceptionType type, std::string_view message, std::exception_ptr inner)
    : Exception(fmt::format("[{}] {}", rt::EnumName(type), message), std::move(inner)), _type(type) {}

rt::Ref<ILibraryArchive> ILibraryArchive::Open(const rt::Ref<rt::Stream>& archiveStream) {
  if (!archiveStream || !archiveStream->CanRead() || !archiveStream->CanSeek())
    Refuse("不支持的流类型，必须是可读和可定位的流。");
  std::array<uint8_t, kStart> start;
  if (ReadUpTo(*archiveStream, 0, start) < start.size()) Refuse("SWMPLibraryArchive数据过短，至少需要6个字节。");
  if (!std::ranges::equal(SIGNATURE, std::span(start).first(SIGNATURE.size())))
    Refuse("SWMPLibraryArchive数据格式错误，签名字节不匹配。");
  if (int version = start.back(); version != LibraryArchiveVer0::VERSION)
    Refuse(fmt::format("不支持的SWMPLibraryArchive版本:{}", version));
  try {
    return rt::New<LibraryArchiveVer0>(archiveStream);
  } catch (...) {
    Refuse("SWMPLibraryArchive初始化错误", std::current_exception());
  }
}

LibraryArchiveVer0::LibraryArchiveVer0(rt::Ref<rt::Stream> archiveStream) : _stream(std::move(archiveStream)) {
  std::array<uint8_t, 4> sizeBytes;
  if (ReadUpTo(*_stream, kStart, sizeBytes) < sizeBytes.size())
    throw rt::InvalidDataException("无法读取目标长度：size");
  auto size = Stowbin::StowbinSerializer::Deserialize<int32_t>(sizeBytes);
  // Nothing is allocated for a header that the file cannot hold.
  if (size < 0 || size > _stream->GetLength() - kHeaderAt)
    throw rt::InvalidDataException("无法读取目标长度：headerSize");
  std::vector<uint8_t> header(size);
  if (ReadUpTo(*_stream, kHeaderAt, header) < header.size())
    throw rt::InvalidDataException("无法读取目标长度：headerSize");
  Stowbin::StowbinSerializer::Deserialize(header, _headers);
  _baseReadOffset = kHeaderAt + size;
}

std::optional<DataMap> LibraryArchiveVer0::GetData(const std::string& key) {
  if (_disposed) throw rt::ObjectDisposedException("LibraryArchiveVer0");
  auto header = _headers.find(key);
  if (header == _headers.end()) return std::nullopt;
  auto [offset, length] = header->second;
  int64_t start = _baseReadOffset + offset, room = std::max<int64_t>(_stream->GetLength() - start, 0);
  bool isInside = offset >= 0 && length >= 0;
  std::vector<uint8_t> bytes(isInside ? std::min<int64_t>(length, room) : 0);
  size_t count = ReadUpTo(*_stream, isInside ? start : 0, bytes);
  if (!isInside || int64_t(count) != length)
    throw rt::InvalidDataException(fmt::format("数据内容长度不匹配，期望读取{}, 实际读取{}", length, count));
  std::optional<DataMap> data;
  Stowbin::StowbinSerializer::Deserialize(bytes, data);
  return data;
}

void LibraryArchiveVer0::Dispose() {
  if (!std::exchange(_disposed, true)) _stream->Close();
}

}  // namespace Kestrum::Nimbo::SimWorld::SWMP
