/*
 * Turns a text into a number in three steps: Tokenize splits it into tokens and counts the
 * arguments of calls, Order brings them into reverse Polish order, and Run works them off on a
 * stack of values. Functions are looked up by lower-case name in a table that starts with the
 * built-in ones and that AddFunction extends. Each step reports its own kind of error, so the
 * order of the steps decides which one a text with several mistakes gets. The steps work on
 * buffers handed in by the caller, which lets Evaluate reuse them.
 */
#include "scene-tools/ks-math/MathematicalExpression.h"

#include <fmt/format.h>

#include <algorithm>
#include <clocale>
#include <cmath>
#include <cwctype>

#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace Kestrum::Nimbo::Math {
namespace {

using Token = MathematicalExpression::Token;
using Tokens = MathematicalExpression::Tokens;
using TokenType = MathematicalExpression::TokenType;
using Arguments = std::span<const float>;

// All of them group from the left.
struct Operator {
  std::string_view Name;
  int Precedence;
  float (*Evaluator)(float, float);
};
// A higher precedence binds tighter. The remainder takes the sign of its left side, so -7 % 3
// gives -1.
constexpr Operator kOperators[] = {
    {"+", 2, [](float a, float b) { return a + b; }},           {"-", 2, [](float a, float b) { return a - b; }},
    {"*", 3, [](float a, float b) { return a * b; }},           {"/", 3, [](float a, float b) { return a / b; }},
    {"%", 3, [](float a, float b) { return std::fmod(a, b); }},
};

// Names have to be in lower case, because calls are looked up that way. The evaluators index their
// arguments unchecked and rely on CheckArgumentCount having run; those with -1 must cope with none
// at all. In the default rounding mode "round" takes halves to the even neighbour: 2.5 becomes 2
// and 3.5 becomes 4.
constexpr struct {
  const char* name;
  int numArguments;
  float (*evaluator)(Arguments);
} kFunctions[] = {
    {"abs", 1, [](Arguments a) { return std::abs(a[0]); }},
    {"pow", 2, [](Arguments a) { return std::pow(a[0], a[1]); }},
    {"min", -1, [](Arguments a) { return a.empty() ? 0 : std::ranges::min(a); }},
    {"max", -1, [](Arguments a) { return a.empty() ? 0 : std::ranges::max(a); }},
    {"floor", 1, [](Arguments a) { return std::floor(a[0]); }},
    {"ceil", 1, [](Arguments a) { return std::ceil(a[0]); }},
    {"round", 1, [](Arguments a) { return std::nearbyint(a[0]); }},
    {"sin", 1, [](Arguments a) { return std::sin(a[0]); }},
    {"cos", 1, [](Arguments a) { return std::cos(a[0]); }},
    {"tan", 1, [](Arguments a) { return std::tan(a[0]); }},
    {"asin", 1, [](Arguments a) { return std::asin(a[0]); }},
    {"acos", 1, [](Arguments a) { return std::acos(a[0]); }},
    {"atan", 1, [](Arguments a) { return std::atan(a[0]); }},
    {"atan2", 2, [](Arguments a) { return std::atan2(a[0], a[1]); }},
    {"sqrt", 1, [](Arguments a) { return std::sqrt(a[0]); }},
};

[[noreturn]] void ThrowWrongToken(const Token& token) {
  throw rt::ArgumentException("Wrong token: " + token.ToString());
}

const Operator& GetOperator(const Token& token) {
  auto found = std::ranges::find(kOperators, token.Value, &Operator::Name);
  if (found == std::end(kOperators)) ThrowWrongToken(token);
  return *found;
}

bool IsLetter(char32_t c) {
  // Created once and kept for the life of the process. Without this locale the test falls back to
  // the current one, where letters beyond ASCII may not count.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return unicode ? iswalpha_l(c, unicode) : iswalpha(c);
}

// Returns the class of the character at `at`, and moves on behind it.
TokenType ReadCharacter(const char*& at, const char* end) {
  const char* start = at;
  const char32_t c = rt::NextCharacter(at, end);
  const std::string_view text(start, at);
  if (rt::IsWhiteSpace(c)) return TokenType::None;
  if (IsLetter(c)) return TokenType::Variable;
  if ((c >= '0' && c <= '9') || c == '.') return TokenType::Number;
  if (c == '(' || c == ')') return TokenType::Parenthesis;
  if (c == ',') return TokenType::Comma;
  if (std::ranges::count(kOperators, text, &Operator::Name)) return TokenType::Operator;
  throw rt::ArgumentException(fmt::format("Wrong character: \"{0}\"", text));
}

bool IsOperand(TokenType type) { return type == TokenType::Number || type == TokenType::Variable; }

void SkipRun(TokenType type, const char*& at, const char* end) {
  // Reads ahead on a copy, so that `at` stops before the first character of another class. A
  // character of no class throws from here already.
  for (const char* next = at; next < end && ReadCharacter(next, end) == type;) at = next;
}

// Returns the end of the digits of a function's name, as in "atan2(", or `at` where no call follows them.
const char* SkipDigitsOfCall(const char* at, const char* end) {
  const char* next = std::find_if(at, end, [](char c) { return c < '0' || c > '9'; });
  return next < end && *next == '(' ? next : at;
}

template <class T>
T& Top(std::vector<T>& stack) {
  if (stack.empty()) throw rt::IndexOutOfRangeException("The expression lacks an operand or a parenthesis.");
  return stack.back();
}

// Shunting yard: operands go straight to the output, while all else waits on a stack until what it
// applies to is complete. "1 - -2 * 3" becomes 1, 2, sign, 3, *, -. The sign is released before
// any operator is pushed, so it binds tighter than all of them and never waits directly below one.
void Order(const Tokens& tokens, Tokens& ordered, Tokens& waiting) {
  ordered.clear();
  waiting.clear();
  auto isOnTop = [&](TokenType type) { return !waiting.empty() && waiting.back().Type == type; };
  auto release = [&] {
    ordered.push_back(std::move(waiting.back()));
    waiting.pop_back();
  };
  for (const Token& token : tokens) {
    if (IsOperand(token.Type)) {
      ordered.push_back(token);
    } else if (token.Type == TokenType::Operator) {
      while (isOnTop(TokenType::NegativeSign)) release();
      // Releasing on equal precedence groups from the left: in "8 - 3 - 2" the second minus sends
      // out the first, giving (8 - 3) - 2 = 3 and not 7.
      while (isOnTop(TokenType::Operator) && GetOperator(waiting.back()).Precedence >= GetOperator(token).Precedence)
        release();
      waiting.push_back(token);
    } else if (token.Type == TokenType::Comma || (token.Type == TokenType::Parenthesis && token.Value == ")")) {
      while (Top(waiting).Value != "(") release();
      // A comma only completes the argument before it; the "(" stays for the next one.
      if (token.Type == TokenType::Comma) continue;
      waiting.pop_back();
      // The function was pushed right before its "(", so it surfaces here, after all its arguments
      // have gone out.
      if (isOnTop(TokenType::Function)) release();
    } else if (token.Type >= TokenType::Function && token.Type < TokenType::Comma) {
      // The range relies on the order of TokenType: it lets in functions, "(" and signs, operators
      // having been handled above. Keep that order when adding a type.
      waiting.push_back(token);
    } else {
      ThrowWrongToken(token);
    }
  }
  while (!waiting.empty()) {
    if (isOnTop(TokenType::Parenthesis)) throw rt::ArgumentException("Mismatched parentheses");
    release();
  }
}

float GetVariable(const std::string& name, const MathematicalExpression::Variables* varValues) {
  if (varValues)
    if (auto found = varValues->find(name); found != varValues->end()) return found->second;
  throw rt::ArgumentException("couldn't evaluate variable: " + name + ", please check your varValues");
}

}  // namespace

std::string Token::ToString() const { return rt::EnumName(Type) + ": " + Value; }

MathematicalExpression::MathematicalExpression(bool doCache) : _doCache(doCache) {
  for (const auto& [name, numArguments, evaluator] : kFunctions) _functions[name] = {numArguments, evaluator};
}

void MathematicalExpression::AddFunction(std::string_view name, int numArguments, Evaluator evaluator, bool force) {
  // The same lower case as Tokenize gives to calls; under any other key the function would not be
  // found.
  const std::string key = rt::ToLower(rt::Trim(name));
  if (!force && _functions.contains(key)) {
    throw rt::InvalidOperationException(
        "function \"" + key +
        "\" is already exists, to replace it, you must specify argument \"force\" equals \"true\"");
  }
  _functions[key] = {numArguments, std::move(evaluator)};
}

const MathematicalExpression::Function& MathematicalExpression::GetFunction(const std::string& name) const {
  if (auto found = _functions.find(name); found != _functions.end()) return found->second;
  throw rt::ArgumentException(
      "the function \"" + name +
      "\" is not supported, you can add your custom function by calling \"AddFunction()\" Method.");
}

Tokens MathematicalExpression::Tokenize(std::string_view expression) const {
  Tokens tokens;
  Tokenize(expression, tokens);
  return tokens;
}

void MathematicalExpression::Tokenize(std::string_view expression, Tokens& tokens) const {
  tokens.clear();
  for (const char *at = expression.data(), *end = at + expression.size(); at < end;) {
    const char* start = at;
    TokenType type = ReadCharacter(at, end);
    if (type == TokenType::None) continue;
    if (IsOperand(type)) SkipRun(type, at, end);
    if (type == TokenType::Variable) {
      const char* longer = SkipDigitsOfCall(at, end);
      // Digits end a run of letters, so "atan2(" first reads as "atan". They join the name only if
      // the longer one is a known function.
      if (longer != at && _functions.contains(rt::ToLower({start, longer}))) at = longer;
      // The parenthesis must follow at once: "sin (1)" leaves "sin" a variable.
      if (at < end && *at == '(') type = TokenType::Function;
    }
    const bool followsValue = !tokens.empty() && (IsOperand(tokens.back().Type) || tokens.back().Value == ")");
    // A minus is a sign unless a value ends right before it: in "2 * -3" it follows an operator,
    // in "(1) - 3" a closing parenthesis, which makes it a subtraction.
    if (*start == '-' && !followsValue) type = TokenType::NegativeSign;
    // Only function names lose their case; variables are matched exactly as written.
    tokens.push_back({type, type == TokenType::Function ? rt::ToLower({start, at}) : std::string(start, at)});
  }
  CountArguments(tokens);
}

void MathematicalExpression::CheckArgumentCount(const Token& call) const {
  const int expected = GetFunction(call.Value).NumArguments;
  if (expected == -1 || expected == call.NumArguments) return;
  throw rt::ArgumentException(fmt::format("function \"{0}\"NumArguments mismatch! expect: {1}, actual: {2}.",
                                          call.Value, expected, call.NumArguments));
}

// Without recursion, so that no depth of nesting overflows the stack.
void MathematicalExpression::CountArguments(Tokens& tokens) const {
  // The pointers stay valid because `tokens` is not resized while they are held.
  std::vector<Token*> open;  // for each open parenthesis its function, or null
  auto close = [&] {
    if (open.back()) CheckArgumentCount(*open.back());
    open.pop_back();
  };
  for (size_t i = 0; i < tokens.size(); ++i) {
    Token& token = tokens[i];
    if (token.Type == TokenType::Function) {
      // Called just for its exception, so that an unknown name is reported before any count.
      GetFunction(token.Value);
      open.push_back(&token);
      // Steps onto the call's own "(", which the loop then passes by, so it is not pushed a second
      // time as a plain parenthesis. The count starts at 1, or at 0 for "()", and each comma
      // directly within the call adds one: "min(3, max(1, (0)), 2)" gives 3 for min and 2 for max.
      ++i;
      token.NumArguments = i + 1 < tokens.size() && tokens[i + 1].Value == ")" ? 0 : 1;
    } else if (token.Value == "(") {
      open.push_back(nullptr);
    } else if (token.Value == ")" && !open.empty()) {
      // A ")" with nothing open is passed over here and left for Order to report.
      close();
    } else if (token.Type == TokenType::Comma && !open.empty() && open.back()) {
      ++open.back()->NumArguments;
    }
  }
  while (!open.empty()) close();
}

Tokens MathematicalExpression::ShuntingYard(const Tokens& tokens) const {
  Tokens ordered, waiting;
  Order(tokens, ordered, waiting);
  return ordered;
}

// Both take the buffers out while they work: an added function may evaluate with this very object.
float MathematicalExpression::Evaluate(std::string_view expression, const Variables* varValues) {
  // A nested evaluation finds empty buffers and fills its own, so it cannot overwrite the values
  // of the outer one. If a step throws, the buffers are dropped and the next evaluation starts
  // with empty ones.
  Buffers buffers = std::move(_buffers);
  Tokenize(expression, buffers.tokens);
  Order(buffers.tokens, buffers.ordered, buffers.waiting);
  const float result = Run(buffers.ordered, varValues, buffers.values);
  if (_doCache) _buffers = std::move(buffers);
  return result;
}

float MathematicalExpression::Evaluate(const Tokens& rpnTokens, const Variables* varValues) {
  std::vector<float> values = std::move(_buffers.values);
  const float result = Run(rpnTokens, varValues, values);
  if (_doCache) _buffers.values = std::move(values);
  return result;
}

float MathematicalExpression::Run(const Tokens& rpnTokens, const Variables* varValues,
                                  std::vector<float>& values) const {
  values.clear();
  auto pop = [&] {
    const float top = Top(values);
    values.pop_back();
    return top;
  };
  for (const Token& token : rpnTokens) {
    if (token.Type == TokenType::Number) {
      values.push_back(rt::Parse<float>(token.Value));
    } else if (token.Type == TokenType::Variable) {
      values.push_back(GetVariable(token.Value, varValues));
    } else if (token.Type == TokenType::NegativeSign) {
      values.push_back(-pop());
    } else if (token.Type == TokenType::Operator) {
      // The right operand was pushed last and so comes off first; swapping the two would break
      // "-", "/" and "%".
      const float b = pop(), a = pop();
      values.push_back(GetOperator(token).Evaluator(a, b));
    } else if (token.Type == TokenType::Function) {
      // Checked again, as the tokens may come straight from a caller, or the function may have
      // been replaced since they were made.
      CheckArgumentCount(token);
      // A negative count becomes a huge one here and is caught by the comparison below.
      const size_t count = token.NumArguments;
      if (count > values.size())
        throw rt::IndexOutOfRangeException("The function " + token.Value + " lacks an argument.");
      // The arguments are a view of the top of the stack, in the order written, so the stack may
      // shrink only after the call.
      const float result = GetFunction(token.Value).Evalueator(Arguments(values).last(count));
      values.resize(values.size() - count);
      values.push_back(result);
    }
  }
  // The value pushed last is the result, and others below it are ignored: "2(5)" gives 5. With no
  // value at all, as for an empty text, this throws.
  return pop();
}

}  // namespace Kestrum::Nimbo::Math
