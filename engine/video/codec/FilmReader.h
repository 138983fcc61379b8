#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// All that the engine and its film module know of each other.
namespace rt {

struct FilmInfo {
  int width = 0, height = 0;
  double frameRate = 0;
  int64_t frameCount = 0;
  bool hasSound = false;

  double GetLength() const { return frameCount > 0 ? double(frameCount) / frameRate : 0; }
};

// One picture with the sound that is heard while it shows.
struct FilmFrame {
  static constexpr int kChannels = 2, kFrequency = 48000;

  int64_t index = 0;
  std::vector<uint8_t> pixels;  // RGBA, rows from the bottom; empty when the picture before stays
  std::vector<float> sound;     // empty in a silent film
};

// The bytes of a film's file.
struct FilmBytes {
  int64_t size = 0;
  // Fills the buffer from a position on, as far as it can, and returns how many bytes that were.
  std::function<size_t(int64_t position, std::span<uint8_t> buffer)> read;
};

// Decodes a film, on one thread at a time. Frames come at an even rate, whatever the file's own timing is. Failures
// are std::runtime_error.
class FilmReader {
 public:
  virtual ~FilmReader() = default;
  virtual const FilmInfo& GetInfo() const = 0;
  // Fills in the frame of its index, and reuses its memory. That is quickest for the one after the last.
  virtual void Read(FilmFrame& frame) = 0;
  // The caller no longer has the last picture: the next frame comes with its pixels in any case.
  virtual void Forget() = 0;
};

}  // namespace rt

// The module's entry. It reads the film's head and decodes nothing yet.
extern "C" rt::FilmReader* KestrumOpenFilm(const rt::FilmBytes& bytes);
