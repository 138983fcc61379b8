#include "engine/graphics/Image.h"

#include <png.h>
#include <turbojpeg.h>

#include <cstdio>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"

namespace rt {
namespace {

constexpr int kLargestSide = 16384;

[[noreturn]] void Refuse(std::string_view name, std::string_view reason) {
  throw InvalidDataException(fmt::format("The picture '{}' cannot be read: {}", name, reason));
}

void Allocate(Image& image, int64_t width, int64_t height, std::string_view name) {
  if (width < 1 || height < 1 || width > kLargestSide || height > kLargestSide)
    Refuse(name, fmt::format("it would be {} x {} pixels large", width, height));
  image.width = static_cast<int>(width);
  image.height = static_cast<int>(height);
  image.pixels.resize(static_cast<size_t>(width * height));
}

Image DecodePng(std::span<const uint8_t> bytes, std::string_view name) {
  png_image png = {};
  png.version = PNG_IMAGE_VERSION;
  std::unique_ptr<png_image, void (*)(png_image*)> guard(&png, png_image_free);
  if (!png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) Refuse(name, png.message);
  Image image;
  Allocate(image, png.width, png.height, name);
  png.format = PNG_FORMAT_RGBA;
  png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // or 16 bits are taken for linear light, and come out too bright
  // A negative step fills the rows from the last to the first.
  if (!png_image_finish_read(&png, nullptr, image.pixels.data(), -image.width * 4, nullptr)) Refuse(name, png.message);
  return image;
}

struct Jpeg {
  explicit Jpeg(tjhandle handle) : handle(handle) {}
  ~Jpeg() { tjDestroy(handle); }
  tjhandle handle;
};

// No end mark follows the beginning of its last scan. The decoder would only warn, and fill the rest with grey.
bool IsCutOff(std::span<const uint8_t> jpg) {
  std::string_view text(reinterpret_cast<const char*>(jpg.data()), jpg.size());
  return text.find("\xff\xd9", text.rfind("\xff\xda")) == text.npos;
}

Image DecodeJpg(std::span<const uint8_t> bytes, std::string_view name) {
  Jpeg jpeg(tjInitDecompress());
  int width = 0, height = 0, sampling = 0, space = 0;
  if (tjDecompressHeader3(jpeg.handle, bytes.data(), bytes.size(), &width, &height, &sampling, &space) != 0)
    Refuse(name, tjGetErrorStr2(jpeg.handle));
  Image image;
  Allocate(image, width, height, name);
  auto pixels = reinterpret_cast<unsigned char*>(image.pixels.data());
  int failed = tjDecompress2(jpeg.handle, bytes.data(), bytes.size(), pixels, width, 0, height, TJPF_RGBA, TJFLAG_BOTTOMUP);
  if (failed && tjGetErrorCode(jpeg.handle) != TJERR_WARNING) Refuse(name, tjGetErrorStr2(jpeg.handle));
  if (failed && IsCutOff(bytes)) Refuse(name, "it is cut off");
  if (failed) LogWarning(fmt::format("The picture '{}' is damaged: {}", name, tjGetErrorStr2(jpeg.handle)));
  return image;
}

}  // namespace

Image DecodeImage(std::span<const uint8_t> bytes, std::string_view name) {
  auto startsWith = [&](std::string_view signature) {
    return bytes.size() >= signature.size() && std::memcmp(bytes.data(), signature.data(), signature.size()) == 0;
  };
  if (startsWith("\x89PNG\r\n\x1a\n")) return DecodePng(bytes, name);
  if (startsWith("\xff\xd8\xff")) return DecodeJpg(bytes, name);
  Refuse(name, bytes.empty() ? "it is empty" : "it is neither PNG nor JPEG");
}

std::vector<uint8_t> EncodePng(const Image& image) {
  png_image png = {};
  png.version = PNG_IMAGE_VERSION;
  png.width = image.width;
  png.height = image.height;
  png.format = PNG_FORMAT_RGBA;
  std::vector<uint8_t> bytes(PNG_IMAGE_PNG_SIZE_MAX(png));
  png_alloc_size_t size = bytes.size();
  if (!png_image_write_to_memory(&png, bytes.data(), &size, 0, image.pixels.data(), -image.width * 4, nullptr))
    throw InvalidDataException(fmt::format("The picture cannot be written: {}", png.message));
  bytes.resize(size);
  return bytes;
}

std::vector<uint8_t> EncodeJpg(const Image& image, int quality) {
  Jpeg jpeg(tjInitCompress());
  unsigned char* data = nullptr;
  unsigned long size = 0;
  auto pixels = reinterpret_cast<const unsigned char*>(image.pixels.data());
  int failed = tjCompress2(jpeg.handle, pixels, image.width, 0, image.height, TJPF_RGBA, &data, &size, TJSAMP_420,
                           std::clamp(quality, 1, 100), TJFLAG_BOTTOMUP);
  std::unique_ptr<unsigned char, void (*)(unsigned char*)> guard(data, tjFree);
  if (failed) throw InvalidDataException(fmt::format("The picture cannot be written: {}", tjGetErrorStr2(jpeg.handle)));
  return {data, data + size};
}

void WritePng(const Image& image, const std::string& path) {
  std::vector<uint8_t> bytes = EncodePng(image);
  FILE* file = std::fopen(path.c_str(), "wb");
  bool written = file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  if (file) written = std::fclose(file) == 0 && written;
  if (!written) throw IOException(fmt::format("The picture '{}' cannot be written: {}", path, std::strerror(errno)));
}

}  // namespace rt
