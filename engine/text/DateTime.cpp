/*
 * Turns dates into text and back, and computes with them as ticks of 100 nanoseconds counted from
 * the first day of year 1. Writing and exact parsing share DatePattern, which cuts a pattern into
 * tokens; free parsing does without a pattern and guesses from the shape of the numbers. Both
 * parsers read through a Cursor into Parts, and Parts::Build checks the values and applies the
 * zone. Text that does not fit gives an empty optional, which Parse and ParseExact turn into a
 * FormatException.
 */
#include "engine/text/DateTime.h"

#include <ctime>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/text/DatePattern.h"

namespace rt {
namespace {

// The last tick of the year 9999; valid ticks run from 0 up to and including this.
constexpr int64_t kMaxTicks = 3155378975999999999;
constexpr int64_t kEpochDays = 719162;  // from the calendar's first day to 1970-01-01

constexpr const char* kMonths[] = {"January", "February", "March",     "April",   "May",      "June",
                                   "July",    "August",   "September", "October", "November", "December"};
constexpr const char* kDays[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

// How far the device's time is ahead of UTC at a moment given in UTC.
int64_t ZoneOffset(int64_t utcTicks) {
  std::time_t seconds = utcTicks / TimeSpan::kSecond - kEpochDays * 86400;
  std::tm local;
  // tm_gmtoff is in seconds east of UTC and includes daylight saving time. If the conversion
  // fails, the zone counts as UTC.
  return localtime_r(&seconds, &local) ? local.tm_gmtoff * TimeSpan::kSecond : 0;
}

// Gives 0 for the first day of year 1 and 719162 for 1970-01-01. The date must exist, which Build
// checks beforehand.
int64_t DayNumber(int year, int month, int day) {
  std::chrono::sys_days date = std::chrono::year(year) / month / day;
  return date.time_since_epoch().count() + kEpochDays;
}
std::chrono::year_month_day Calendar(int64_t ticks) {
  return std::chrono::sys_days(std::chrono::days(ticks / TimeSpan::kDay - kEpochDays));
}

// The patterns that stand behind single letters.
constexpr std::pair<std::string_view, const char*> kForms[] = {
    {"d", "MM/dd/yyyy"},
    {"D", "dddd, dd MMMM yyyy"},
    {"t", "HH:mm"},
    {"T", "HH:mm:ss"},
    {"f", "dddd, dd MMMM yyyy HH:mm"},
    {"FU", "dddd, dd MMMM yyyy HH:mm:ss"},
    {"g", "MM/dd/yyyy HH:mm"},
    {"G", "MM/dd/yyyy HH:mm:ss"},
    {"mM", "MMMM dd"},
    {"yY", "yyyy MMMM"},
    {"oO", "yyyy-MM-ddTHH:mm:ss.fffffffK"},
    {"rR", "ddd, dd MMM yyyy HH:mm:ss 'GMT'"},
    {"s", "yyyy-MM-ddTHH:mm:ss"},
    {"u", "yyyy-MM-dd HH:mm:ssZ"},
};

std::string_view PatternOf(std::string_view format) {
  if (format.empty()) return "MM/dd/yyyy HH:mm:ss";
  // One character is a short name for a whole pattern, so "d" means "MM/dd/yyyy". To get the day
  // number alone, write "%d": that has two characters and passes here, and DatePattern::Next drops
  // the "%".
  if (format.size() > 1) return format;
  for (const auto& [letters, pattern] : kForms) {
    if (letters.find(format[0]) != std::string_view::npos) return pattern;
  }
  throw FormatException("Format specifier was invalid: " + std::string(format));
}

// What a text says, put together at its end.
struct Parts {
  // -1 marks a part of the date that the text did not name. Time parts that are missing mean
  // midnight.
  int year = -1, month = -1, day = -1, hour = 0, minute = 0, second = 0;
  int64_t fraction = 0;
  std::optional<bool> afternoon;
  bool isUtc = false;
  std::optional<int64_t> offset;

  // Without a zone the ticks are taken as they stand. Otherwise they are brought to UTC first:
  // 12:00 with +08:00 becomes 04:00 UTC. The result is then made local, unless the caller keeps
  // UTC and the text named UTC itself; an offset alone is not enough for that.
  std::optional<DateTime> Build(bool keepUtc) const {
    int h = hour;
    if (afternoon) {
      if (h < 1 || h > 12) return std::nullopt;
      // 12 AM becomes 0, 12 PM stays 12 and 3 PM becomes 15.
      h = h % 12 + (*afternoon ? 12 : 0);
    }
    // The month must be checked before DaysInMonth, which uses it as an index. Hours, minutes and
    // seconds are checked upwards only: the parsers read no signs, and the constructor refuses
    // negative values itself.
    if (year < 1 || year > 9999 || month < 1 || month > 12 || day < 1 || day > DateTime::DaysInMonth(year, month) ||
        h > 23 || minute > 59 || second > 59)
      return std::nullopt;
    int64_t ticks = DayNumber(year, month, day) * TimeSpan::kDay + TimeSpan(h, minute, second).GetTicks() + fraction;
    if (!offset && !isUtc) return DateTime(ticks);
    ticks -= offset.value_or(0);
    // An offset can push the first or last day out of range: midnight of the first day with +08:00
    // lies before tick 0. Checked here, it gives no value instead of an exception from the
    // constructor.
    if (ticks < 0 || ticks > kMaxTicks) return std::nullopt;
    DateTime utc(ticks, DateTimeKind::Utc);
    return keepUtc && isUtc ? utc : utc.ToLocal();
  }
};

// Reads a text from its start to its end.
class Cursor {
 public:
  explicit Cursor(std::string_view text) : _rest(text) {}
  bool IsAtEnd() const { return _rest.empty(); }
  // Beyond the end this gives a zero character, which is no digit, letter or sign, so callers may
  // look ahead without asking for the length.
  char Peek(size_t i = 0) const { return i < _rest.size() ? _rest[i] : '\0'; }
  bool IsDigit(size_t i = 0) const { return Peek(i) >= '0' && Peek(i) <= '9'; }
  void Skip(size_t count = 1) { _rest.remove_prefix(std::min(count, _rest.size())); }
  bool Take(std::string_view text) {
    if (!_rest.starts_with(text)) return false;
    Skip(text.size());
    return true;
  }
  // The number of digits read: between `least` and `most` of them, or -1.
  int TakeNumber(int least, int most, int& value) {
    // Digits beyond the limit stay for the next token: with at most two, "2024" gives 20 and
    // leaves "24". Digits are consumed even when there are too few, so a caller has to give up
    // after -1.
    int count = 0;
    for (value = 0; count < most && IsDigit(); ++count, Skip()) value = value * 10 + (Peek() - '0');
    return count >= least ? count : -1;
  }
  bool TakeFraction(int least, int most, int64_t& ticks) {
    int64_t unit = TimeSpan::kSecond;
    int count = 0;
    // Each digit is worth a tenth of the one before, so "25" gives 2,000,000 + 500,000 ticks, a
    // quarter of a second. Seven digits reach a single tick.
    for (ticks = 0; count < most && IsDigit(); ++count, Skip()) ticks += (Peek() - '0') * (unit /= 10);
    return count >= least;
  }
  // Which of the names stands here, whole or by its first three letters; -1 for none.
  template <size_t N>
  int TakeName(const char* const (&names)[N], int length) {
    for (size_t i = 0; i < N; ++i) {
      // A length of 0 means the whole name. The index counts from 0, so callers looking for a
      // month add 1, which also turns the -1 for no match into an invalid 0.
      std::string_view name = length ? std::string_view(names[i]).substr(0, length) : names[i];
      if (!StartsWithIgnoringCase(_rest, name)) continue;
      Skip(name.size());
      return static_cast<int>(i);
    }
    return -1;
  }
  std::string_view TakeWord() {
    size_t length = 0;
    while (std::isalpha(static_cast<unsigned char>(Peek(length)))) ++length;
    std::string_view word = _rest.substr(0, length);
    Skip(length);
    return word;
  }
  // "+08:00", "-0330", "+8".
  bool TakeOffset(std::optional<int64_t>& offset) {
    if (Peek() != '+' && Peek() != '-') return false;
    bool west = Peek() == '-';
    Skip();
    int hours = 0, minutes = 0;
    if (TakeNumber(1, 2, hours) < 0) return false;
    // After a colon two digits must follow. Without one the minutes may be missing, but a digit
    // that follows must be the first of two: "-0330" is three and a half hours west, "+8" just
    // eight hours east.
    if (Take(":") ? TakeNumber(2, 2, minutes) < 0 : IsDigit() && TakeNumber(2, 2, minutes) < 0) return false;
    if (hours > 14 || minutes > 59) return false;
    int64_t ticks = TimeSpan(hours, minutes, 0).GetTicks();
    offset = west ? -ticks : ticks;
    return true;
  }

 private:
  std::string_view _rest;
};

// 49 becomes 2049 and 50 becomes 1950.
int FullYear(int twoDigits) { return twoDigits + (twoDigits < 50 ? 2000 : 1900); }

bool TakeToken(const DatePattern::Token& token, Cursor& text, Parts& parts) {
  int n = token.count, most = std::max(n, 2);
  // A single letter accepts one or two digits, a double one needs exactly two.
  int least = std::min(n, 2);
  switch (token.letter) {
    case 'y': {
      // "yy" reads exactly two digits and "yyyy" exactly four, while "yyy" takes three or four.
      // Only the short forms have their century added.
      int digits = text.TakeNumber(n > 2 ? n : least, n > 2 ? std::max(n, 4) : 2, parts.year);
      if (digits >= 0 && n <= 2) parts.year = FullYear(parts.year);
      return digits >= 0;
    }
    case 'M':
      if (n <= 2) return text.TakeNumber(least, most, parts.month) >= 0;
      parts.month = text.TakeName(kMonths, n == 3 ? 3 : 0) + 1;
      return parts.month > 0;
    case 'd':
      if (n <= 2) return text.TakeNumber(least, most, parts.day) >= 0;
      // The weekday has to be a known name, but it is not stored and has no say in the date.
      return text.TakeName(kDays, n == 3 ? 3 : 0) >= 0;
    case 'H':
    case 'h':
      return text.TakeNumber(least, 2, parts.hour) >= 0;
    case 'm':
      return text.TakeNumber(least, 2, parts.minute) >= 0;
    case 's':
      return text.TakeNumber(least, 2, parts.second) >= 0;
    case 'f':
      // "f" needs exactly as many digits as letters; "F" takes up to that many, or none.
      return text.TakeFraction(n, n, parts.fraction);
    case 'F':
      return text.TakeFraction(0, n, parts.fraction);
    case 't': {
      char letter = static_cast<char>(std::toupper(text.Peek()));
      if (letter != 'A' && letter != 'P') return false;
      parts.afternoon = letter == 'P';
      text.Skip();
      return n < 2 || text.Take("M") || text.Take("m");
    }
    case 'K':
      if (text.Take("Z")) return parts.isUtc = true;
      // No zone at all is fine here too: the token then reads nothing and the time stays without
      // one.
      return (text.Peek() != '+' && text.Peek() != '-') || text.TakeOffset(parts.offset);
    case 'z':
      return text.TakeOffset(parts.offset);
    default:
      return text.Take(token.text);
  }
}

// The common forms: numbers of the date are collected and told apart at the end.
std::optional<DateTime> ParseFreely(std::string_view whole, bool keepUtc) {
  Cursor text(whole);
  Parts parts;
  // The digits are kept because they tell a year: more than two mark one, so "2024" is recognized
  // wherever it stands and "05" is not.
  std::vector<std::pair<int, int>> numbers;  // value and digits
  bool hasTime = false;
  for (;;) {
    while (!text.IsAtEnd() && (std::isspace(static_cast<unsigned char>(text.Peek())) || text.Peek() == ','))
      text.Skip();
    if (text.IsAtEnd()) break;
    if (text.IsDigit()) {
      // Eight digits at most keep the value within an int.
      int value = 0, digits = text.TakeNumber(1, 8, value);
      // Only the colon behind it shows that a number is an hour, and only the first such number
      // counts.
      if (text.Peek() == ':' && !hasTime) {
        hasTime = true;
        parts.hour = value;
        text.Skip();
        if (digits > 2 || text.TakeNumber(1, 2, parts.minute) < 0) return std::nullopt;
        if (text.Take(":") && text.TakeNumber(1, 2, parts.second) < 0) return std::nullopt;
        if (text.Peek() == '.' && text.IsDigit(1)) {
          text.Skip();
          // Seven digits are all that ticks can hold; the rest are skipped without rounding.
          text.TakeFraction(1, 7, parts.fraction);
          while (text.IsDigit()) text.Skip();
        }
        continue;
      }
      numbers.emplace_back(value, digits);
      if (text.Peek() == '-' || text.Peek() == '/' || text.Peek() == '.') text.Skip();
    } else if (hasTime && (text.Peek() == '+' || text.Peek() == '-')) {
      // A sign is an offset only once a time was read; before that "-" separates the parts of a
      // date. A second offset is refused.
      if (parts.offset || !text.TakeOffset(parts.offset)) return std::nullopt;
    } else {
      std::string_view word = text.TakeWord();
      // Neither digit nor letter: refusing it also keeps the loop from standing still on this
      // character.
      if (word.empty()) return std::nullopt;
      auto isNameOf = [&](const char* name) {
        return EqualsIgnoringCase(word, name) || EqualsIgnoringCase(word, std::string_view(name).substr(0, 3));
      };
      auto month = std::ranges::find_if(kMonths, isNameOf);
      if (month != std::end(kMonths)) {
        if (parts.month > 0) return std::nullopt;
        parts.month = static_cast<int>(month - kMonths) + 1;
        if (text.Peek() == '-') text.Skip();
      } else if (EqualsIgnoringCase(word, "AM") || EqualsIgnoringCase(word, "PM")) {
        parts.afternoon = std::toupper(word[0]) == 'P';
      } else if (EqualsIgnoringCase(word, "Z") || EqualsIgnoringCase(word, "GMT") || EqualsIgnoringCase(word, "UTC")) {
        parts.isUtc = true;
      } else if (!(word == "T" && !numbers.empty() && !hasTime) && std::ranges::none_of(kDays, isNameOf)) {
        // Weekdays pass without being stored, and a capital "T" passes only between a date and its
        // time, as in "2024-05-06T10:00".
        return std::nullopt;
      }
    }
  }

  auto take = [&](size_t i) { return numbers[i].first; };
  auto takeYear = [&](size_t i) { return numbers[i].second <= 2 ? FullYear(take(i)) : take(i); };
  DateTime today = DateTime::Now();
  if (parts.month > 0) {
    if (numbers.empty() || numbers.size() > 2) return std::nullopt;
    bool yearFirst = numbers.size() == 2 && numbers[0].second > 2;
    // The flags serve as indexes. "May 6 2024" has the day at 0 and the year at 1; in "2024 May 6"
    // the year's four digits come first and the two change places.
    parts.day = take(yearFirst);
    parts.year = numbers.size() == 2 ? takeYear(!yearFirst) : today.GetYear();
  } else if (numbers.size() == 3) {
    // "2024-05-06" is read as year, month, day. Otherwise the month leads: "05/06/24" is the 6th
    // of May 2024.
    bool yearFirst = numbers[0].second > 2;
    parts.year = takeYear(yearFirst ? 0 : 2);
    parts.month = take(yearFirst ? 1 : 0);
    parts.day = take(yearFirst ? 2 : 1);
  } else if (numbers.size() == 2) {
    bool yearFirst = numbers[0].second > 2, yearLast = numbers[1].second > 2;
    // "2024-05" and "05/2024" both give the 1st of May 2024, while "05/06" is the 6th of May this
    // year.
    parts.year = yearFirst ? take(0) : yearLast ? take(1) : today.GetYear();
    parts.month = take(yearFirst);
    parts.day = yearFirst || yearLast ? 1 : take(1);
  } else if (numbers.empty() && hasTime) {
    parts.year = today.GetYear();
    parts.month = today.GetMonth();
    parts.day = today.GetDay();
  }
  // A lone number, or nothing at all, has left the month at -1, so Build refuses it.
  return parts.Build(keepUtc);
}

}  // namespace

// The text of a token is a view into the pattern, so the pattern has to outlive the tokens.
std::optional<DatePattern::Token> DatePattern::Next() {
  if (_rest.empty()) return std::nullopt;
  char c = _rest[0];
  size_t length = 1;
  Token token;
  if (std::string_view("yMdHhmsfFtKz").find(c) != std::string_view::npos) {
    while (length < _rest.size() && _rest[length] == c) ++length;
    token = {c, static_cast<int>(length), {}};
  } else if (c == '\'' || c == '"') {
    length = _rest.find(c, 1);
    if (length == std::string_view::npos) throw FormatException("the quote in a date pattern is not closed");
    // For 'at' the closing quote is found at 3, the text is the 2 characters from 1, and the
    // length then grows to 4 so that the quote is dropped as well.
    token.text = _rest.substr(1, length++ - 1);
  } else if (c == '\\') {
    if (_rest.size() < 2) throw FormatException("a date pattern ends in \"\\\"");
    token.text = _rest.substr(1, 1);
    length = 2;
  } else if (c == '%') {
    _rest.remove_prefix(1);
    return Next();
  } else {
    token.text = _rest.substr(0, 1);
  }
  _rest.remove_prefix(length);
  return token;
}

DateTime::DateTime(int64_t ticks, DateTimeKind kind) : _ticks(ticks), _kind(kind) {
  if (ticks < 0 || ticks > kMaxTicks)
    throw ArgumentOutOfRangeException("ticks", "The date lies outside the years 1 to 9999.");
}

DateTime::DateTime(int year, int month, int day, int hour, int minute, int second, int millisecond, DateTimeKind kind)
    : _kind(kind) {
  std::optional<DateTime> value;
  if (hour >= 0 && minute >= 0 && second >= 0 && millisecond >= 0 && millisecond < 1000) {
    // No zone is set, so Build only checks the parts and adds them up; the kind given by the
    // caller is attached without converting anything.
    Parts parts{year, month, day, hour, minute, second, millisecond * TimeSpan::kMillisecond};
    value = parts.Build(false);
  }
  if (!value) throw ArgumentOutOfRangeException("", "Year, month, day or time describe no date.");
  _ticks = value->_ticks;
}

DateTime DateTime::UnixEpoch() { return DateTime(kEpochDays * TimeSpan::kDay, DateTimeKind::Utc); }

DateTime DateTime::UtcNow() {
  auto now = std::chrono::system_clock::now().time_since_epoch();
  // The system clock counts from 1970 in UTC; a hundred nanoseconds make one tick.
  return UnixEpoch() + TimeSpan(std::chrono::duration_cast<std::chrono::nanoseconds>(now).count() / 100);
}
DateTime DateTime::Now() { return UtcNow().ToLocal(); }

DateTime DateTime::ToLocal() const {
  if (_kind == DateTimeKind::Local) return *this;
  // Any kind but Local is read as UTC. Near either end of the calendar the result stops at the
  // limit instead of throwing.
  return DateTime(std::clamp<int64_t>(_ticks + ZoneOffset(_ticks), 0, kMaxTicks), DateTimeKind::Local);
}

DateTime DateTime::ToUtc() const {
  if (_kind == DateTimeKind::Utc) return *this;
  // The zone is known by UTC alone: try the offset that the clock's reading would have, then the one found there.
  int64_t utc = _ticks - ZoneOffset(_ticks);
  int64_t offset = ZoneOffset(utc);
  // Say a zone goes from +1 to +2 at 01:00 UTC and the clock reads 01:30. The first try uses +2
  // and lands on 23:30, where +1 holds; 00:30 has +1 as well, so it is taken. For a reading that
  // the clock skipped, such as 02:30, the offsets do not agree and the first try stays.
  if (_ticks - offset != utc && ZoneOffset(_ticks - offset) == offset) utc = _ticks - offset;
  return DateTime(std::clamp<int64_t>(utc, 0, kMaxTicks), DateTimeKind::Utc);
}

int DateTime::GetYear() const { return static_cast<int>(Calendar(_ticks).year()); }
int DateTime::GetMonth() const { return static_cast<int>(static_cast<unsigned>(Calendar(_ticks).month())); }
int DateTime::GetDay() const { return static_cast<int>(static_cast<unsigned>(Calendar(_ticks).day())); }
int DateTime::DaysInMonth(int year, int month) {
  static constexpr int8_t days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  // The month must be from 1 to 12; it is not checked here.
  return month == 2 && IsLeapYear(year) ? 29 : days[month - 1];
}

DateTime DateTime::operator+(TimeSpan span) const {
  int64_t sum = 0;
  // A sum that overflows is replaced by -1, so that the constructor throws for it as for any other
  // date out of range.
  if (__builtin_add_overflow(_ticks, span.GetTicks(), &sum)) sum = -1;
  return DateTime(sum, _kind);
}

std::string DateTime::ToText(std::string_view format) const {
  auto date = Calendar(_ticks);
  int year = static_cast<int>(date.year());
  unsigned month = static_cast<unsigned>(date.month()), day = static_cast<unsigned>(date.day());
  TimeSpan time = GetTimeOfDay();
  auto offset = [&](bool minutes) {
    int64_t ahead = _kind == DateTimeKind::Utc ? 0 : (*this - ToUtc()).GetTicks();
    // The sign is taken from the whole difference and the digits from its absolute value, so three
    // and a half hours west give "-03:30".
    std::string text = fmt::format("{}{:02}", ahead < 0 ? '-' : '+', std::abs(ahead) / TimeSpan::kHour);
    return minutes ? text + fmt::format(":{:02}", std::abs(ahead) / TimeSpan::kMinute % 60) : text;
  };
  std::string text;
  DatePattern pattern(PatternOf(format));
  while (auto token = pattern.Next()) {
    int n = token->count;
    auto number = [&](int value) { text += fmt::format("{:0{}}", value, std::min(n, 2)); };
    switch (token->letter) {
      case 'y':
        // For 2005, "yy" writes "05", "y" writes "5" and "yyyyy" writes "02005".
        text += fmt::format("{:0{}}", n <= 2 ? year % 100 : year, n);
        break;
      case 'M':
        if (n <= 2)
          number(month);
        else
          text += std::string_view(kMonths[month - 1]).substr(0, n == 3 ? 3 : std::string::npos);
        break;
      case 'd':
        if (n <= 2)
          number(day);
        else
          text += std::string_view(kDays[GetDayOfWeek()]).substr(0, n == 3 ? 3 : std::string::npos);
        break;
      case 'H':
        number(time.GetHours());
        break;
      case 'h':
        // Hour 0 gives 11 % 12 + 1 = 12, hour 12 gives 12 again and hour 13 gives 1.
        number((time.GetHours() + 11) % 12 + 1);
        break;
      case 'm':
        number(time.GetMinutes());
        break;
      case 's':
        number(time.GetSeconds());
        break;
      case 'f':
      case 'F': {
        // The fraction is cut, not rounded. A quarter of a second is "2500000", so "fff" writes
        // "250" and "FFF" drops the last zero.
        std::string digits = fmt::format("{:07}", time.GetTicks() % TimeSpan::kSecond).substr(0, n);
        if (token->letter == 'F') digits.resize(digits.find_last_not_of('0') + 1);
        // With "ss.FFF" a whole second leaves no digits, so the dot already written is taken back.
        if (digits.empty() && text.ends_with('.')) text.pop_back();
        text += digits;
        break;
      }
      case 't':
        text += std::string_view(time.GetHours() < 12 ? "AM" : "PM").substr(0, n);
        break;
      case 'K':
        if (_kind == DateTimeKind::Utc)
          text += 'Z';
        else if (_kind == DateTimeKind::Local)
          text += offset(true);
        break;
      case 'z':
        text += offset(n > 2);
        break;
      default:
        text += token->text;
    }
  }
  return text;
}

// Text that does not fit gives no value, but a pattern that is itself wrong still throws a
// FormatException.
std::optional<DateTime> DateTime::TryParseExact(std::string_view whole, std::string_view format) {
  Cursor text(whole);
  Parts parts;
  DatePattern pattern(PatternOf(format));
  while (auto token = pattern.Next()) {
    if (!TakeToken(*token, text, parts)) return std::nullopt;
  }
  if (!text.IsAtEnd()) return std::nullopt;
  // A pattern with a time alone means today. If some part of the date was read, the missing year
  // is the current one and a missing month or day is 1, so "2024 May" is the 1st of May.
  if (parts.year < 0 && parts.month < 0 && parts.day < 0) {
    DateTime today = Today();
    parts.year = today.GetYear(), parts.month = today.GetMonth(), parts.day = today.GetDay();
  }
  if (parts.year < 0) parts.year = Now().GetYear();
  if (parts.month < 0) parts.month = 1;
  if (parts.day < 0) parts.day = 1;
  return parts.Build(false);
}

static DateTime OrThrow(std::optional<DateTime> value, std::string_view text) {
  // Only the first 100 characters are quoted, which keeps the message short for long input.
  if (!value) throw FormatException("\"" + std::string(text.substr(0, 100)) + "\" is not a date in the expected form");
  return *value;
}
DateTime DateTime::ParseExact(std::string_view text, std::string_view format) {
  return OrThrow(TryParseExact(text, format), text);
}
std::optional<DateTime> DateTime::TryParse(std::string_view text, bool keepUtc) { return ParseFreely(text, keepUtc); }
DateTime DateTime::Parse(std::string_view text, bool keepUtc) { return OrThrow(TryParse(text, keepUtc), text); }

RT_CLASS(DateTime, RT_FIELD(_ticks).Hidden(), RT_FIELD(_kind).Hidden());

}  // namespace rt
