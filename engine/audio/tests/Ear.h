#pragma once
#include <complex>
#include <numbers>

#include "engine/audio/AudioRecorder.h"
#include "tests/support/TestLoop.h"

namespace test {

// A sine of amplitude 1, the same in all channels.
inline rt::Sound Tone(double hertz, double seconds, int channels = 2, int frequency = rt::AudioOutput::kFrequency) {
  rt::Sound sound{channels, frequency, std::vector<float>(std::llround(seconds * frequency) * channels)};
  for (size_t i = 0; i < sound.samples.size(); ++i)
    sound.samples[i] = float(std::sin(2 * std::numbers::pi * hertz * double(i / channels) / frequency));
  return sound;
}

// What came out of the mixer for a while.
struct Heard {
  std::vector<float> samples;  // left and right in turn

  // The amplitude of one tone, on the left or the right. Exact for whole periods: tones of whole hundreds in 10 ms.
  double At(double hertz, int channel = 0) const {
    const std::complex<double> turn = std::polar(1.0, 2 * std::numbers::pi * hertz / rt::AudioOutput::kFrequency);
    std::complex<double> sum, phase = 1;
    for (size_t i = channel; i < samples.size(); i += 2, phase *= turn) sum += double(samples[i]) * phase;
    return std::abs(sum) * 4 / double(samples.size());
  }
  float Peak() const {
    float peak = 0;
    for (float sample : samples) peak = std::max(peak, std::abs(sample));
    return peak;
  }
};

// Runs frames of 10 ms for so long, and listens.
inline Heard Listen(rt::TestLoop& loop, double seconds) {
  rt::AudioRecorder recorder;
  for (long frames = std::lround(seconds * 100); frames > 0; --frames) loop.Step(0.01);
  return {recorder.Take().samples};
}

// Listens for a moment, after the mixer has glided to what was last changed.
inline Heard ListenSettled(rt::TestLoop& loop) {
  Listen(loop, 0.02);
  return Listen(loop, 0.02);
}

}  // namespace test
