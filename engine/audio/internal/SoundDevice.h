#pragma once
#include <cstdint>
#include <span>
#include <vector>

namespace rt {

// The mixing library's one device: the machine's, or else one that renders into memory and opens on first need.
class SoundDevice {
 public:
  static bool OpenOnMachine();
  // Its sources and buffers go with it.
  static void Close();
  static bool IsOnMachine();
  static bool IsConnected();
  static void SetPaused(bool paused);
  static void Render(float* samples, int moments);

  // A source without buffers, or 0 when the device has no more.
  static uint32_t TakeSource();
  static void ReturnSource(uint32_t source);
};

// With 16 bits a sample; what is louder than 1 is cut.
std::vector<int16_t> ToShort(std::span<const float> samples);

// Samples in the device's keeping. Of more than two channels the first two are heard.
class ClipBuffer {
 public:
  ClipBuffer(std::span<const int16_t> samples, int channels, int frequency);
  ~ClipBuffer();
  ClipBuffer(const ClipBuffer&) = delete;

  // Tells whether the buffer can still be used, which ends when the device that it was made for is closed.
  bool IsValid() const;
  uint32_t GetId() const { return _id; }
  int64_t GetMoments() const { return _moments; }

 private:
  uint32_t _id = 0;
  int _opening;
  int64_t _moments;
};

}  // namespace rt
