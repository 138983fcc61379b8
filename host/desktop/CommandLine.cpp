#include "host/desktop/CommandLine.h"

#include <cstdlib>

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "foundation/app-starter/AppLanguages.h"

namespace host {
namespace {

constexpr int kLargestScreen = 8192;

[[noreturn]] void Refuse(const std::string& option, const std::string& wanted, const std::string& value) {
  throw rt::ArgumentException(option + " takes " + wanted + ", not \"" + value + "\"");
}

// Empty unless all of them are whole numbers from `least` to `most`.
std::vector<int> ReadNumbers(const std::string& text, const char* separator, int least, int most) {
  std::vector<int> numbers;
  for (const std::string& part : rt::Split(text, separator)) {
    const std::optional<int> number = rt::TryParse<int>(part);
    if (!number || *number < least || *number > most) return {};
    numbers.push_back(*number);
  }
  return numbers;
}

std::string ReadLanguage(const std::string& text) {
  const std::vector<std::string> known = Kestrum::Nimbo::AppStarter::AppLanguages::ToList(true, "");
  if (std::ranges::find(known, text) == known.end()) Refuse("--language", "one of " + rt::Join(" ", known), text);
  return text;
}

std::pair<int, int> ReadSize(const std::string& text) {
  const std::vector<int> size = ReadNumbers(text, "x", 1, kLargestScreen);
  if (size.size() != 2) Refuse("--size", "a size like 1280x720", text);
  return {size[0], size[1]};
}

CommandLine::Touch ReadTouch(const std::string& text, int framesBefore) {
  const std::vector<int> at = ReadNumbers(text, ",", 0, kLargestScreen);
  if (at.size() != 2 && at.size() != 4) Refuse("--touch", "X,Y or X,Y,X,Y", text);
  return {{float(at[0]), float(at[1])}, {float(at[at.size() - 2]), float(at.back())}, framesBefore};
}

int ReadFrames(const std::string& text) {
  const std::optional<int> frames = rt::TryParse<int>(text);
  if (!frames || *frames < 1) Refuse("--frames", "a number above 0", text);
  return *frames;
}

}  // namespace

CommandLine CommandLine::Parse(std::span<char* const> arguments) {
  CommandLine line;
  line.log = std::getenv("KESTRUM_LOG") != nullptr;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string word = arguments[i];
    auto value = [&]() -> std::string {
      if (++i == arguments.size() || !*arguments[i] || std::string_view(arguments[i]).starts_with("--"))
        throw rt::ArgumentException(word + " needs a value");
      return arguments[i];
    };
    // clang-format off
    if (word == "--language") line.language = ReadLanguage(value());
    else if (word == "--size") std::tie(line.width, line.height) = ReadSize(value());
    else if (word == "--storage") line.storage = value();
    else if (word == "--fresh") line.fresh = true;
    else if (word == "--games") line.games = value();
    else if (word == "--milestones") line.milestones = true;
    else if (word == "--debug") line.debug = true;
    else if (word == "--log") line.log = true;
    else if (word == "--log-server") line.logServer = value();
    else if (word == "--help" || word == "-h") line.help = true;
    else if (word == "--touch") line.touches.push_back(ReadTouch(value(), std::exchange(line.frames, {}).value_or(0)));
    else if (word == "--frames") line.frames = ReadFrames(value());
    else if (word == "--picture") line.picture = value();
    else if (word == "--tree") line.tree = true;
    else if (!word.starts_with('-') && line.game.empty()) line.game = word;
    else throw rt::ArgumentException("unknown argument \"" + word + "\"");
    // clang-format on
  }
  if (line.fresh && !line.storage.empty()) throw rt::ArgumentException("--fresh and --storage exclude each other");
  return line;
}

}  // namespace host
