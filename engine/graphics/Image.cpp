/*
 * Turns PNG and JPEG bytes into RGBA pixels and back with libpng and TurboJPEG. DecodeImage()
 * picks the decoder by the first bytes; each decoder reads the header, lets Allocate() check the
 * size, and only then decodes into the image. Rows are turned over on the way, as an Image begins
 * with its bottom row. What cannot be read ends in Refuse(), which throws with the picture's name;
 * a JPEG that is damaged but complete only logs a warning.
 */
#include "engine/graphics/Image.h"

#include <png.h>
#include <turbojpeg.h>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/files/File.h"

namespace rt {
namespace {

constexpr int kLargestSide = 16384;

// Since this never returns, callers need no return value after it. The reason is copied into the
// message before the caller's decoder, which may own the text, is destroyed.
[[noreturn]] void Refuse(std::string_view name, std::string_view reason) {
  throw InvalidDataException(fmt::format("The picture '{}' cannot be read: {}", name, reason));
}

// Checks the size that the header claims before any memory is taken for it. The sides come as
// 64-bit numbers, so the product cannot overflow: the largest that passes the side checks is 16384
// * 16384 = 268435456.
void Allocate(Image& image, int64_t width, int64_t height, int64_t largestArea, std::string_view name) {
  if (width < 1 || height < 1 || width > kLargestSide || height > kLargestSide || width * height > largestArea)
    Refuse(name, fmt::format("it would be {} x {} pixels large", width, height));
  image.width = static_cast<int>(width);
  image.height = static_cast<int>(height);
  image.pixels.resize(static_cast<size_t>(width * height));
}

// The library's simple reader gets interlaced pictures of 16 bits wrong. This does the same by single steps. An error
// jumps back to the beginning, so nothing here may need a destructor.
bool ReadPngInSteps(std::span<const uint8_t> bytes, png_bytep* rows, png_image& failure) {
  // The message goes into the png_image of the caller, cut to the room there, since this reader's
  // own structures are gone by the time it is reported.
  auto onError = [](png_structp png, png_const_charp text) {
    auto& message = static_cast<png_image*>(png_get_error_ptr(png))->message;
    std::snprintf(message, sizeof message, "%s", text);
    png_longjmp(png, 1);
  };
  png_structp png =
      png_create_read_struct(PNG_LIBPNG_VER_STRING, &failure, onError, [](png_structp, png_const_charp) {});
  png_infop info = png_create_info_struct(png);
  // Without a png structure there is no info either, and the first test keeps setjmp from touching
  // a null pointer. Every later error lands here a second time, with setjmp giving a value other
  // than 0.
  if (!info || setjmp(png_jmpbuf(png))) {
    png_destroy_read_struct(&png, &info, nullptr);
    return false;
  }
  png_set_read_fn(png, &bytes, [](png_structp png, png_bytep into, size_t count) {
    auto& rest = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(png));
    // The span shrinks with each read, so this compares with what is left, not with the whole
    // file.
    if (count > rest.size()) png_error(png, "it is cut off");
    std::memcpy(into, rest.data(), count);
    rest = rest.subspan(count);
  });
  png_read_info(png, info);
  // Whatever the file holds, these steps make it 8-bit RGBA: palettes and low depths are expanded,
  // 16 bits scaled down, grey spread over three channels, and an opaque alpha added where there is
  // none. They must come before png_read_update_info(), which fixes the row size. Each row is then
  // width * 4 bytes, just what the row pointers have room for.
  png_set_expand(png);
  png_set_scale_16(png);
  png_set_gray_to_rgb(png);
  png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
  png_set_alpha_mode_fixed(png, PNG_ALPHA_PNG, PNG_DEFAULT_sRGB);
  // Makes png_read_image() go through all passes of an interlaced picture and merge them into the
  // same rows.
  png_set_interlace_handling(png);
  png_read_update_info(png, info);
  png_read_image(png, rows);
  png_destroy_read_struct(&png, &info, nullptr);
  return true;
}

Image DecodePng(std::span<const uint8_t> bytes, std::string_view name, int64_t largestArea) {
  png_image png = {};
  png.version = PNG_IMAGE_VERSION;
  // Frees what libpng keeps behind the structure on each way out, also when Refuse() throws.
  std::unique_ptr<png_image, void (*)(png_image*)> guard(&png, png_image_free);
  if (!png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) Refuse(name, png.message);
  Image image;
  Allocate(image, png.width, png.height, largestArea, name);
  // A PNG begins with an 8-byte signature, then the header chunk's length and type (4 + 4) and the
  // width and height (4 + 4), which puts the depth at 24. Colour type, compression and filter
  // follow, and interlacing is at 28. The header has been read by now, so these bytes exist.
  constexpr size_t kDepthAt = 24, kInterlaceAt = 28;
  if (bytes[kDepthAt] == 16 && bytes[kInterlaceAt] != PNG_INTERLACE_NONE) {
    std::vector<png_bytep> rows;
    // The file's first row goes to the end of the pixels: with a height of 3 the pointers lead to
    // rows 2, 1, 0.
    for (int y = image.height; y-- > 0;) rows.push_back(reinterpret_cast<png_bytep>(&image.pixels[y * image.width]));
    if (!ReadPngInSteps(bytes, rows.data(), png)) Refuse(name, png.message);
    return image;
  }
  png.format = PNG_FORMAT_RGBA;
  png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // or 16 bits are taken for linear light, and come out too bright
  // A negative step fills the rows from the last to the first.
  if (!png_image_finish_read(&png, nullptr, image.pixels.data(), -image.width * 4, nullptr)) Refuse(name, png.message);
  return image;
}

// Owns a TurboJPEG handle, so that an exception frees it too.
struct Jpeg {
  explicit Jpeg(tjhandle handle) : handle(handle) {}
  ~Jpeg() { tjDestroy(handle); }
  tjhandle handle;
};

// No end mark follows the beginning of its last scan. The decoder would only warn, and fill the rest with grey.
bool IsCutOff(std::span<const uint8_t> jpg) {
  std::string_view text(reinterpret_cast<const char*>(jpg.data()), jpg.size());
  // End marks before the last scan do not count. Without any scan the search starts at npos, finds
  // nothing, and the picture counts as cut off.
  return text.find("\xff\xd9", text.rfind("\xff\xda")) == text.npos;
}

Image DecodeJpg(std::span<const uint8_t> bytes, std::string_view name, int64_t largestArea) {
  Jpeg jpeg(tjInitDecompress());
  int width = 0, height = 0, sampling = 0, space = 0;
  if (tjDecompressHeader3(jpeg.handle, bytes.data(), bytes.size(), &width, &height, &sampling, &space) != 0)
    Refuse(name, tjGetErrorStr2(jpeg.handle));
  Image image;
  Allocate(image, width, height, largestArea, name);
  auto pixels = reinterpret_cast<unsigned char*>(image.pixels.data());
  // A pitch of 0 means rows without gaps. The limit on scans makes the decoder give up on a
  // progressive file with an excessive number of them, which could otherwise take very long for
  // few bytes.
  int failed = tjDecompress2(jpeg.handle, bytes.data(), bytes.size(), pixels, width, 0, height, TJPF_RGBA,
                             TJFLAG_BOTTOMUP | TJFLAG_LIMITSCANS);
  // A warning still leaves a full set of pixels, so only real errors and cut-off files are
  // refused.
  if (failed && tjGetErrorCode(jpeg.handle) != TJERR_WARNING) Refuse(name, tjGetErrorStr2(jpeg.handle));
  if (failed && IsCutOff(bytes)) Refuse(name, "it is cut off");
  if (failed) LogWarning(fmt::format("The picture '{}' is damaged: {}", name, tjGetErrorStr2(jpeg.handle)));
  return image;
}

}  // namespace

Image DecodeImage(std::span<const uint8_t> bytes, std::string_view name, int64_t largestArea) {
  auto startsWith = [&](std::string_view signature) {
    // The length is compared first, so that short input is not read past its end.
    return bytes.size() >= signature.size() && std::memcmp(bytes.data(), signature.data(), signature.size()) == 0;
  };
  if (startsWith("\x89PNG\r\n\x1a\n")) return DecodePng(bytes, name, largestArea);
  if (startsWith("\xff\xd8\xff")) return DecodeJpg(bytes, name, largestArea);
  Refuse(name, bytes.empty() ? "it is empty" : "it is neither PNG nor JPEG");
}

std::vector<uint8_t> EncodePng(const Image& image) {
  png_image png = {};
  png.version = PNG_IMAGE_VERSION;
  png.width = image.width;
  png.height = image.height;
  png.format = PNG_FORMAT_RGBA;
  // Room for the worst case, so one call is enough; the call then sets the size really used, and
  // the rest is cut off.
  std::vector<uint8_t> bytes(PNG_IMAGE_PNG_SIZE_MAX(png));
  png_alloc_size_t size = bytes.size();
  if (!png_image_write_to_memory(&png, bytes.data(), &size, 0, image.pixels.data(), -image.width * 4, nullptr))
    throw InvalidDataException(fmt::format("The picture cannot be written: {}", png.message));
  bytes.resize(size);
  return bytes;
}

std::vector<uint8_t> EncodeJpg(const Image& image, int quality) {
  Jpeg jpeg(tjInitCompress());
  // Starting from null lets the library allocate the buffer, which therefore has to go back
  // through tjFree().
  unsigned char* data = nullptr;
  unsigned long size = 0;
  auto pixels = reinterpret_cast<const unsigned char*>(image.pixels.data());
  int failed = tjCompress2(jpeg.handle, pixels, image.width, 0, image.height, TJPF_RGBA, &data, &size, TJSAMP_420,
                           std::clamp(quality, 1, 100), TJFLAG_BOTTOMUP);
  // Takes the buffer over before the result is looked at, so a failure does not leak it.
  std::unique_ptr<unsigned char, void (*)(unsigned char*)> guard(data, tjFree);
  if (failed) throw InvalidDataException(fmt::format("The picture cannot be written: {}", tjGetErrorStr2(jpeg.handle)));
  return {data, data + size};
}

// The picture is encoded before the file is touched, so a failure there leaves an existing file as
// it was.
void WritePng(const Image& image, const std::string& path) { File::WriteAllBytes(path, EncodePng(image)); }

}  // namespace rt
