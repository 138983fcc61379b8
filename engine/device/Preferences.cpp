#include "engine/device/Preferences.h"

#include <charconv>
#include <map>
#include <optional>
#include <variant>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/EditedKeys.h"
#include "engine/files/File.h"
#include "engine/files/ScriptFiles.h"

// The file holds one value a line: its kind (i, f, s), a tab, the key, a tab, the value.
namespace rt {
namespace {

using Value = std::variant<int32_t, float, std::string>;
constexpr char kKinds[] = "ifs";
using Values = std::map<std::string, Value, std::less<>>;
Values values;
std::string filePath;
bool isUnread = false;  // the file is there, but could not be read yet
EditedKeys edited;

std::string Escape(std::string_view text) {
  return Replace(Replace(Replace(text, "\\", "\\\\"), "\t", "\\t"), "\n", "\\n");
}

std::string Unescape(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '\\' || i + 1 == text.size())
      result += text[i];
    else if (char c = text[++i]; c == 't')
      result += '\t';
    else
      result += c == 'n' ? '\n' : c;
  }
  return result;
}

template <class T>
std::optional<Value> ParseNumber(std::string_view text) {
  T number{};
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

std::optional<Value> ParseValue(char kind, std::string_view text) {
  switch (kind) {
    case 'i':
      return ParseNumber<int32_t>(text);
    case 'f':
      return ParseNumber<float>(text);
    case 's':
      return Unescape(text);
    default:
      return std::nullopt;
  }
}

std::string ToLine(const std::string& key, const Value& value) {
  char number[32];
  std::string text;
  if (auto* s = std::get_if<std::string>(&value))
    text = Escape(*s);
  else if (auto* i = std::get_if<int32_t>(&value))
    text.assign(number, std::to_chars(number, std::end(number), *i).ptr);
  else
    text.assign(number, std::to_chars(number, std::end(number), std::get<float>(value)).ptr);
  return std::string(1, kKinds[value.index()]) + '\t' + Escape(key) + '\t' + text + '\n';
}

Values Parse(std::string_view text) {
  Values parsed;
  int damaged = 0, firstDamaged = 0;
  for (int number = 1; !text.empty(); ++number) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    const size_t tab = line.find('\t', 2);
    std::optional<Value> value;
    if (line.size() > 2 && line[1] == '\t' && tab != line.npos) value = ParseValue(line[0], line.substr(tab + 1));
    if (value)
      parsed[Unescape(line.substr(2, tab - 2))] = std::move(*value);
    else if (damaged++ == 0)
      firstDamaged = number;
  }
  if (damaged > 0)
    LogWarning(fmt::format("{}:{}: the preferences are damaged; lines left out: {}", filePath, firstDamaged, damaged));
  return parsed;
}

// Reads the file under what was set since. Its state stays as it was when that fails.
void ReadFile() {
  Values stored;
  const ScriptFiles::OwnWork work;
  if (const auto bytes = File::ReadIfThere(filePath)) stored = Parse(std::string(bytes->begin(), bytes->end()));
  edited.LayOver(stored, values);
  values = std::move(stored);
  isUnread = false;
}

Values& GetValues() {
  try {
    if (isUnread) ReadFile();
  } catch (const Exception&) {
    // Open() has told of it.
  }
  return values;
}

Value& ValueToSet(std::string_view key) {
  edited.Add(std::string(key));
  return GetValues()[std::string(key)];
}

template <class T, class F>
T Read(std::string_view key, F fallback) {
  const Values& values = GetValues();
  auto found = values.find(key);
  const T* value = found == values.end() ? nullptr : std::get_if<T>(&found->second);
  return value ? *value : T(fallback);
}

}  // namespace

void Preferences::Open(std::string path) {
  filePath = std::move(path);
  values.clear();
  edited.Clear();
  isUnread = !filePath.empty();
  try {
    if (isUnread) ReadFile();
  } catch (const Exception& error) {
    LogWarning(filePath + ": the preferences cannot be read: " + error.GetMessage());
  }
}

bool Preferences::HasKey(std::string_view key) { return GetValues().contains(key); }
int32_t Preferences::GetInt(std::string_view key, int32_t fallback) { return Read<int32_t>(key, fallback); }
float Preferences::GetFloat(std::string_view key, float fallback) { return Read<float>(key, fallback); }
std::string Preferences::GetString(std::string_view key, std::string_view fallback) {
  return Read<std::string>(key, fallback);
}
void Preferences::SetInt(std::string_view key, int32_t value) { ValueToSet(key) = value; }
void Preferences::SetFloat(std::string_view key, float value) { ValueToSet(key) = value; }
void Preferences::SetString(std::string_view key, std::string_view value) { ValueToSet(key) = std::string(value); }
void Preferences::DeleteKey(std::string_view key) {
  edited.Add(std::string(key));
  GetValues().erase(std::string(key));
}
void Preferences::DeleteAll() {
  values.clear();
  isUnread = false;
}

void Preferences::Save() {
  if (filePath.empty()) return;
  try {
    if (isUnread) ReadFile();
    const ScriptFiles::OwnWork work;
    std::string text;
    for (auto& [key, value] : values) text += ToLine(key, value);
    File::ReplaceAllText(filePath, text);
    edited.Clear();
  } catch (const Exception&) {
    throw IOException("The preferences could not be written to " + filePath, std::current_exception());
  }
}

static const StateReset reset(Until::ProcessEnds, [] {
  values.clear();
  filePath.clear();
  isUnread = false;
  edited.Clear();
});

}  // namespace rt
