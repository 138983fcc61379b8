#pragma once
#include "engine/audio/AudioClip.h"
#include "engine/graphics/Image.h"
#include "engine/math/Vector.h"

namespace films {

// A film that is written as text. Colours are RRGGBB or RRGGBBAA. Places and sizes are in pixels from the lower left
// corner; a shape with several places glides through them in the film's time. Later shapes cover earlier ones.
//
//   # A remark.
//   size 320 180                       both even
//   frames 60 30                       how many, and how many a second
//   sky 87ceeb                         what lies behind all
//   disc ffd700 40 40  60 140          colour, width and height, and the places of its middle
//   box 228b22 320 30  160 15
//   picture frog.png 64 64  20 40  160 120  300 40     a file beside the script
//   counter                            the frame's number, as digits and as eight bars along the bottom, low bit first
//   alpha                              the film is twice as wide, with its alpha in the right half
//   tune bell 0.2 C5 E5 G5             a line of its music, see tools/kestrum-tunes
//   scale 400 100                      the first frame sounds at 400 hertz, and each further one 100 higher
class Script {
 public:
  // An InvalidDataException names the line that makes no sense.
  explicit Script(const std::string& path);

  int GetWidth() const { return _hasAlpha ? _width * 2 : _width; }
  int GetHeight() const { return _height; }
  int GetFrameCount() const { return _frameCount; }
  int GetRate() const { return _rate; }
  rt::Image Paint(int frame) const;
  // As long as the film; without channels when that is silent.
  const rt::Sound& GetSound() const { return _sound; }

 private:
  struct Shape {
    std::function<rt::Color32(rt::Vector2)> colorAt;  // across the shape, from 0 to 1
    rt::Vector2 size;
    std::vector<rt::Vector2> places;
  };
  void ReadLine(std::istream& words, const std::string& folder);
  void ReadShape(std::istream& words, std::function<rt::Color32(rt::Vector2)> colorAt);
  void MakeSound(const std::string& name);
  static void PaintShape(rt::Image& image, const Shape& shape, float progress);

  int _width = 320, _height = 180, _frameCount = 30, _rate = 30;
  rt::Color32 _sky{0, 0, 0, 255};
  std::vector<Shape> _shapes;
  bool _hasCounter = false, _hasAlpha = false;
  std::string _tune;
  double _firstHertz = 0, _hertzStep = 0;
  rt::Sound _sound;
};

}  // namespace films
