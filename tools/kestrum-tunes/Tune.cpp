/*
 * Makes sound from a written tune by adding up sine waves. Play reads the text line by line and
 * hands each line of notes to AddPart, which counts steps and has AddNote mix each note into one
 * shared buffer that grows as needed. Bad words are thrown as FormatException further down, and
 * Play adds the name and line number.
 */
#include "tools/kestrum-tunes/Tune.h"

#include <numbers>
#include <sstream>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace tunes {
namespace {

constexpr int kFrequency = 24000;
constexpr double kTurn = 2 * std::numbers::pi;

// The loudness of the partials adds up to 1 in each row, so a single note stays within the
// loudness it is given. AddNote divides by attack, which must be above 0.
struct Instrument {
  std::string_view name;
  double attack, length;  // in seconds; the note dies away over its length
  double flutter;         // beats a second, or 0
  struct {
    double multiple, loudness;
  } partials[3];
};
constexpr Instrument kInstruments[] = {
    {"bell", 0.004, 1.6, 0, {{1, 0.8}, {2, 0.15}, {4.02, 0.05}}},
    {"pad", 0.7, 5, 0, {{1, 0.55}, {1.003, 0.35}, {2, 0.1}}},
    {"chirp", 0.015, 0.25, 0, {{1, 0.85}, {2, 0.1}, {3, 0.05}}},
    {"wood", 0.001, 0.1, 0, {{1, 0.6}, {2.6, 0.3}, {4.3, 0.1}}},
    {"frog", 0.02, 0.3, 32, {{1, 0.4}, {3, 0.35}, {5, 0.25}}},
};

double ToHertz(const std::string& note) {
  // The position is the number of semitones above C, with blanks for the sharps. A is at 9, so A4
  // gives 440 and C5 gives 440 * 2^(1 - 9/12), about 523.25.
  const size_t half = std::string_view("C D EF G A B").find(note.empty() ? '?' : note[0]);
  const bool isSharp = note.size() == 3 && note[1] == '#';
  if (half > 11 || note.size() != 2u + isSharp || !std::isdigit(uint8_t(note.back())))
    throw rt::FormatException("\"" + note + "\" is no note");
  return 440 * std::exp2(note.back() - '4' + (double(half) + isSharp - 9) / 12);
}

void AddNote(std::vector<float>& samples, size_t start, const Instrument& instrument, double loudness,
             const std::string& note) {
  // Without a '>' this is npos, and npos + 1 wraps to 0, so both ends are the whole note.
  const size_t slide = note.find('>');
  const double from = ToHertz(note.substr(0, slide)), to = ToHertz(note.substr(slide + 1));
  const auto count = size_t(instrument.length * kFrequency);
  samples.resize(std::max(samples.size(), start + count));
  double phase = 0;
  for (size_t i = 0; i < count; ++i) {
    const double time = double(i) / kFrequency, gone = time / instrument.length, left = 1 - gone;
    // Summed sample by sample, so the wave stays unbroken while the pitch moves. Halfway through
    // the note, a slide is already 87.5% done.
    phase += kTurn * (from + (to - from) * (1 - left * left * left)) / kFrequency;
    double wave = 0;
    for (const auto& partial : instrument.partials) wave += partial.loudness * std::sin(phase * partial.multiple);
    const double swell = std::min(time / instrument.attack, 1.0) * left * left * left;
    samples[start + i] += float(loudness * wave * swell * (1 + std::cos(kTurn * instrument.flutter * time)) / 2);
  }
}

// Returns where the part ends, without what still rings.
size_t AddPart(std::vector<float>& samples, const std::string& name, std::istream& words, double step) {
  const auto* instrument = std::ranges::find(kInstruments, name, &Instrument::name);
  double loudness = 0;
  if (instrument == std::end(kInstruments)) throw rt::FormatException("\"" + name + "\" is no instrument");
  if (!(words >> loudness)) throw rt::FormatException("the loudness is missing");
  int steps = 0;
  // Worked out from the step count each time, so rounding to whole samples doesn't build up.
  auto now = [&] { return size_t(std::llround(steps * step * kFrequency)); };
  for (std::string chord; words >> chord; ++steps) {
    if (chord == ".") continue;
    for (const std::string& note : rt::Split(chord, "+")) AddNote(samples, now(), *instrument, loudness, note);
  }
  return now();
}

}  // namespace

rt::Sound Play(const std::string& text, const std::string& name) {
  std::vector<float> samples;
  double step = 0.25;
  bool loops = false;
  size_t end = 0;
  int number = 0;
  for (const std::string& line : rt::Split(text, "\n")) {
    ++number;
    std::istringstream words(line);
    std::string first;
    if (!(words >> first) || first[0] == '#') continue;
    try {
      if (first == "loop")
        loops = true;
      else if (first != "step")
        end = std::max(end, AddPart(samples, first, words, step));
      else if (!(words >> step) || step < 0.001 || step > 60)
        throw rt::FormatException("a step takes from 0.001 to 60 seconds");
    } catch (const rt::FormatException& error) {
      throw rt::InvalidDataException(name + ":" + std::to_string(number) + ": " + error.GetMessage());
    }
  }
  if (loops) {
    // A step is at least 24 samples, so end isn't 0 if there are samples. A long tail may go round
    // several times.
    for (size_t i = end; i < samples.size(); ++i) samples[i % end] += samples[i];
    samples.resize(end);
  }
  return {1, kFrequency, std::move(samples)};
}

}  // namespace tunes
