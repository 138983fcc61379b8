/*
 * Reads and writes the two records that let an interrupted download go on: three text lines for
 * the whole file, and a binary header in front of each part's bytes. Both readers throw
 * NotSupportedException for content that they do not recognise. The part header copies its numbers
 * in the machine's own byte order, which therefore has to be little-endian.
 */
#include "services/zqv/dl/streams/MFSFormat.h"

#include <cstring>

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace ZQV::Impl::DL {

static_assert(std::endian::native == std::endian::little, "part files hold little-endian numbers");

std::optional<MFSHeadData> MFSHeadHelper::Read(const std::string& path) {
  if (!rt::File::Exists(path)) return {};
  std::vector<std::string> lines = rt::File::ReadAllLines(path);
  // A line that is missing or holds no number leaves `size` empty through this chain, so one check
  // covers these failures.
  auto threadCount = lines.size() < 3 ? std::nullopt : rt::TryParse<int32_t>(lines[0]);
  auto size = threadCount ? rt::TryParse<int64_t>(lines[1]) : std::nullopt;
  if (!size) throw rt::NotSupportedException("目标文件无法读取");
  return MFSHeadData{*threadCount, *size, lines[2]};
}

void MFSHeadHelper::Write(const std::string& path, const MFSHeadData& data) {
  if (rt::IsBlank(path)) throw rt::ArgumentNullException("path");
  if (std::string folder = rt::Path::GetDirectoryName(path); !folder.empty()) rt::Directory::Create(folder);
  rt::File::ReplaceAllText(path, fmt::format("{}\n{}\n{}\n", data.ThreadCount, data.Size, data.ETag), false);
}

MFSPartData MFSPartHelper::ReadHeader(const rt::Ref<rt::Stream>& stream) {
  if (!stream) throw rt::ArgumentException("stream");
  if (!stream->CanRead() || !stream->CanSeek() || stream->GetLength() <= 2)
    throw rt::NotSupportedException("无法读取目标Stream");
  stream->SetPosition(0);
  uint8_t head[HEAD_SIZE_CONST];
  // The length check above guarantees these three bytes, so a short foreign file is refused by its
  // signature before the rest is read.
  stream->ReadExactly(std::span(head).first(3));
  if (head[0] != SIGNATURE_0 || head[1] != SIGNATURE_1 || head[2] != SIGNATURE_2)
    throw rt::NotSupportedException("目标Stream不受支持");
  stream->ReadExactly(std::span(head).subspan(3));
  MFSPartData data;
  std::memcpy(&data.Start, head + 3, 8);
  std::memcpy(&data.Length, head + 11, 8);
  if (uint8_t length = head[19]) {
    std::string eTag(length, '\0');
    stream->ReadExactly({reinterpret_cast<uint8_t*>(eTag.data()), eTag.size()});
    data.ETag = std::move(eTag);
  }
  // 3 signature bytes, 8 for the start, 8 for the length and 1 for the ETag's size make 20; a
  // 5-byte ETag gives 25, where the part's bytes begin.
  data.HeadSize = HEAD_SIZE_CONST + head[19];
  return data;
}

MFSPartData MFSPartHelper::WriteHeader(const rt::Ref<rt::Stream>& stream, const MFSPartData& data) {
  if (!stream) throw rt::ArgumentException("stream");
  if (!stream->CanWrite() || !stream->CanSeek()) throw rt::NotSupportedException("无法写入目标Stream");
  if (stream->GetLength() >= 1) throw rt::NotSupportedException("目标Stream已经有内容了，不支持重新写入头部信息");
  std::string eTag = data.ETag.value_or("");
  // The size is stored in the single byte head[19], so 256 would wrap to 0 and the ETag would be
  // read as data.
  if (eTag.size() > 255) throw rt::NotSupportedException("ETag转化成UTF8字节数组的字符串长度大于最大值255");
  std::vector<uint8_t> head(HEAD_SIZE_CONST + eTag.size());
  head[0] = SIGNATURE_0, head[1] = SIGNATURE_1, head[2] = SIGNATURE_2;
  std::memcpy(&head[3], &data.Start, 8);
  std::memcpy(&head[11], &data.Length, 8);
  head[19] = static_cast<uint8_t>(eTag.size());
  std::copy(eTag.begin(), eTag.end(), head.begin() + HEAD_SIZE_CONST);
  stream->SetPosition(0);
  stream->Write(head);
  return {data.Start, data.Length, data.ETag, static_cast<int>(head.size())};
}

}  // namespace ZQV::Impl::DL
