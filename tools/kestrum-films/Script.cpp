/*
 * Reads a film script and paints its frames and sound from it. The constructor feeds each line to
 * ReadLine, which stores settings, shapes and pieces of the tune, and makes the sound once all
 * lines are known. Paint then builds any frame from the stored state without changing it: sky,
 * shapes in script order, counter, and last the alpha packing. Readers report bad words by failing
 * the stream, which the constructor turns into an error with path and line.
 */
#include "tools/kestrum-films/Script.h"

#include <numbers>
#include <sstream>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "tools/kestrum-tunes/Tune.h"

namespace films {
namespace {

using rt::Color32;
using rt::Vector2;

// Takes six or eight hex digits; six mean opaque. So "ff8000" becomes "ff8000ff" and gives 255,
// 128, 0, 255.
Color32 ReadColor(std::istream& words) {
  std::string text;
  words >> text;
  if (text.size() == 6) text += "ff";
  // Checked by hand because strtoul would also take a sign or "0x".
  if (text.size() != 8 || text.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos)
    words.setstate(std::ios::failbit);
  const auto value = std::strtoul(text.c_str(), nullptr, 16);
  return {uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
}

// Lays one colour over another, with alpha not multiplied in. White of alpha 128 over opaque
// black: rest is 127, alpha 255, and each channel 255 * 128 / 255 = 128. The early return also
// keeps alpha above zero for the division.
Color32 Over(Color32 top, Color32 below) {
  if (top.a == 0 || top.a == 255) return top.a ? top : below;
  const int rest = below.a * (255 - top.a) / 255, alpha = top.a + rest;
  auto mix = [&](int a, int b) { return uint8_t((a * top.a + b * rest) / alpha); };
  return {mix(top.r, below.r), mix(top.g, below.g), mix(top.b, below.b), uint8_t(alpha)};
}

// Clips at the right and upper ends only, so left and bottom must not be negative.
void Fill(rt::Image& image, int left, int bottom, int width, int height, bool isWhite) {
  const uint8_t grey = isWhite ? 255 : 0;
  for (int y = bottom; y < std::min(bottom + height, image.height); ++y) {
    for (int x = left; x < std::min(left + width, image.width); ++x)
      image.pixels[size_t(y) * image.width + x] = {grey, grey, grey, 255};
  }
}

// Shows the frame number twice: as eight stripes for its low bits, lowest at the left, and as
// digits above them. Frame 5 has the first and third stripe white. The extra pixel of width closes
// gaps left by rounding, and the next stripe paints over any excess.
void PaintCounter(rt::Image& image, int frame) {
  for (int bit = 0; bit < 8; ++bit)
    Fill(image, image.width * bit / 8, 0, image.width / 8 + 1, image.height / 6, frame >> bit & 1);
  // Three dots by five, an octal digit for each row from the top.
  constexpr int kDigits[] = {075557, 026227, 071747, 071717, 055711, 074717, 074757, 071111, 075757, 075717};
  const int dot = std::max(image.height / 24, 1);
  int left = dot;
  for (char digit : std::to_string(frame)) {
    for (int i = 0; i < 15; ++i) {
      // Bit 0 is the right dot of the lowest row, hence 2 - i % 3. For 7, 071111, the four lower
      // rows have just their right dot and the top row is full.
      if (kDigits[digit - '0'] >> i & 1) Fill(image, left + (2 - i % 3) * dot, (5 + i / 3) * dot, dot, dot, true);
    }
    left += 4 * dot;
  }
}

// Doubles the width: colours at the left, their alpha as opaque grey at the right. Goes row by row
// because both halves share each row.
rt::Image PackAlpha(const rt::Image& image) {
  rt::Image packed{image.width * 2, image.height, {}};
  for (int y = 0; y < image.height; ++y) {
    const auto row = std::span(image.pixels).subspan(size_t(y) * image.width, image.width);
    packed.pixels.insert(packed.pixels.end(), row.begin(), row.end());
    for (Color32 pixel : row) packed.pixels.push_back({pixel.a, pixel.a, pixel.a, 255});
  }
  return packed;
}

}  // namespace

Script::Script(const std::string& path) {
  int number = 0;
  for (const std::string& line : rt::File::ReadAllLines(path)) {
    if (++number > 1) _tune += '\n';  // its errors name the line here
    // The added space keeps the last word from running into the end of the stream, so that
    // ReadShape can still skip blanks without failing, and a bare "tune" still has something to
    // read.
    std::istringstream words(line + " ");
    if ((words >> std::ws).eof() || words.peek() == '#') continue;
    try {
      ReadLine(words, rt::Path::GetDirectoryName(path));
    } catch (const rt::Exception& error) {
      throw rt::InvalidDataException(fmt::format("{}:{}: {}", path, number, error.GetMessage()));
    }
    // Tested after each line that was read, so the message names the line that spoiled a value.
    // MakeSound divides by the rate and relies on this.
    const bool isSound = std::min({_width, _height, _frameCount, _rate}) > 0 && _width % 2 == 0 && _height % 2 == 0;
    if (!words || !isSound) throw rt::InvalidDataException(fmt::format("{}:{}: cannot read '{}'", path, number, line));
  }
  MakeSound(path);
}

void Script::ReadLine(std::istream& words, const std::string& folder) {
  std::string word;
  words >> word;
  if (word == "size") {
    words >> _width >> _height;
  } else if (word == "frames") {
    words >> _frameCount >> _rate;
  } else if (word == "sky") {
    _sky = ReadColor(words);
  } else if (word == "box") {
    // The colour is read while the arguments are made, before ReadShape takes the size and places
    // that follow it.
    ReadShape(words, [color = ReadColor(words)](Vector2) { return color; });
  } else if (word == "disc") {
    // Points run from 0 to 1 across the shape, so unequal sizes make an ellipse. Outside it the
    // colour is clear.
    ReadShape(words, [color = ReadColor(words)](Vector2 at) {
      return std::hypot(at.x - 0.5f, at.y - 0.5f) <= 0.5f ? color : Color32{0, 0, 0, 0};
    });
  } else if (word == "picture" && words >> word) {
    // From here word is the picture's name. Had it been absent, the condition would have failed
    // and the last branch taken over.
    const std::string path = rt::Path::Combine(folder, word);
    if (!rt::File::Exists(path)) throw rt::FileNotFoundException("there is no picture '" + word + "'");
    const rt::Image image = rt::DecodeImage(rt::File::ReadAllBytes(path), word);
    // The picture is copied into the function, as it must outlive this call. Its index stays in
    // range because PaintShape asks only for points from 0 to below 1.
    ReadShape(words, [image](Vector2 at) {
      return image.pixels[size_t(at.y * float(image.height)) * image.width + size_t(at.x * float(image.width))];
    });
  } else if (word == "counter") {
    _hasCounter = true;
  } else if (word == "alpha") {
    _hasAlpha = true;
  } else if (word == "tune" && std::getline(words, word)) {
    _tune += word;
  } else if (word == "scale") {
    words >> _firstHertz >> _hertzStep;
  } else {
    words.setstate(std::ios::failbit);
  }
}

// Reads a size, then pairs of coordinates up to the line's end. At least one place is stored,
// which PaintShape needs for its last index; a lone number at the end fails the stream.
void Script::ReadShape(std::istream& words, std::function<Color32(Vector2)> colorAt) {
  Shape& shape = _shapes.emplace_back(Shape{std::move(colorAt)});
  words >> shape.size.x >> shape.size.y;
  do {
    Vector2& place = shape.places.emplace_back();
    words >> place.x >> place.y;
  } while (words && !(words >> std::ws).eof());
}

// Leaves the film without sound if there is neither tune nor scale. Otherwise the sound is cut or
// filled with silence to the film's length: 50 frames at 25 a second and 48000 hertz make 96000
// moments.
void Script::MakeSound(const std::string& name) {
  const bool isSilent = rt::IsBlank(_tune);
  if (isSilent && _firstHertz == 0) return;
  _sound = isSilent ? rt::Sound{2, 48000} : tunes::Play(_tune, name);
  const int64_t moments = int64_t(_frameCount) * _sound.frequency / _rate;
  _sound.samples.resize(size_t(moments) * _sound.channels);
  double turns = 0;
  for (int64_t i = 0; _firstHertz > 0 && i < moments; ++i) {
    for (int channel = 0; channel < _sound.channels; ++channel)
      _sound.samples[i * _sound.channels + channel] += float(0.5 * std::sin(2 * std::numbers::pi * turns));
    // Adding up turns keeps the wave unbroken when the pitch changes. The inner division is whole,
    // so the pitch moves once per frame: from 440 with a step of 10, frame 3 sounds at 470.
    turns += (_firstHertz + _hertzStep * double(i * _rate / _sound.frequency)) / _sound.frequency;
  }
}

rt::Image Script::Paint(int frame) const {
  rt::Image image{_width, _height, std::vector(size_t(_width) * _height, _sky)};
  // Progress runs from 0 at the first frame to 1 at the last; the max spares a film of one frame a
  // division by zero.
  for (const Shape& shape : _shapes) PaintShape(image, shape, float(frame) / float(std::max(_frameCount - 1, 1)));
  if (_hasCounter) PaintCounter(image, frame);
  return _hasAlpha ? PackAlpha(image) : image;
}

// Moves the shape's centre along its places, with equal time for each stretch however long. Of
// three places, progress 0.25 gives way 0.5, halfway from the first to the second. At 1 both ends
// are the last place.
void Script::PaintShape(rt::Image& image, const Shape& shape, float progress) {
  const size_t last = shape.places.size() - 1;
  const float way = progress * float(last);
  const Vector2 from = shape.places[size_t(way)], to = shape.places[std::min(size_t(way) + 1, last)];
  const Vector2 corner = from + (to - from) * (way - std::floor(way)) - shape.size / 2, end = corner + shape.size;
  // Four points of each pixel are looked at, so that edges come out smooth.
  constexpr Vector2 kPoints[] = {{0.25f, 0.25f}, {0.75f, 0.25f}, {0.25f, 0.75f}, {0.75f, 0.75f}};
  for (int y = std::max(int(corner.y), 0); y < image.height && float(y) < end.y; ++y) {
    for (int x = std::max(int(corner.x), 0); x < image.width && float(x) < end.x; ++x) {
      Color32& pixel = image.pixels[size_t(y) * image.width + x];
      // A colour counts by its alpha, or clear ground would darken the edges.
      int sum[3] = {}, alpha = 0;
      for (const Vector2 point : kPoints) {
        const Vector2 at{(float(x) + point.x - corner.x) / shape.size.x, (float(y) + point.y - corner.y) / shape.size.y};
        const bool isInside = at.x >= 0 && at.x < 1 && at.y >= 0 && at.y < 1;
        // Points outside the shape count with the old pixel, which is overwritten only after all
        // four are read.
        const Color32 color = isInside ? Over(shape.colorAt(at), pixel) : pixel;
        sum[0] += color.r * color.a, sum[1] += color.g * color.a, sum[2] += color.b * color.a, alpha += color.a;
      }
      // Half of alpha is added to round to nearest. Opaque red on two of four points over black
      // gives (130050 + 510) / 1020 = 128. It is called only where alpha is above zero, so clear
      // pixels stay as they are.
      const auto mix = [&](int channel) { return uint8_t((sum[channel] + alpha / 2) / alpha); };
      if (alpha > 0) pixel = {mix(0), mix(1), mix(2), uint8_t((alpha + 2) / 4)};
    }
  }
}

}  // namespace films
