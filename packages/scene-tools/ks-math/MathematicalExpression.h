#pragma once
#include <span>
#include <unordered_map>

#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"

namespace Kestrum::Nimbo::Math {

// Evaluates texts such as "-max(x, 2) * 0.5 % 3" in single precision: numbers, variables of letters alone, + - * / %,
// parentheses and functions. One object serves one thread at a time.
//
// An unknown character, function or variable, a wrong number of arguments and an unclosed parenthesis throw
// ArgumentException; a missing operand and a stray ")" or "," IndexOutOfRangeException; a bad number FormatException.
class MathematicalExpression {
 public:
  enum class TokenType { Number, Variable, Function, Parenthesis, Operator, NegativeSign, Comma, None };
  RT_NESTED_ENUM(TokenType, Number, Variable, Function, Parenthesis, Operator, NegativeSign, Comma, None)
  struct Token {
    TokenType Type = TokenType::None;
    std::string Value;
    int NumArguments = 0;  // of a function
    std::string ToString() const;
  };
  using Tokens = std::vector<Token>;
  using Variables = std::unordered_map<std::string, float>;
  using Evaluator = rt::Delegate<float(std::span<const float>)>;

  // With `doCache` it keeps its work buffers from one evaluation to the next.
  explicit MathematicalExpression(bool doCache = false);

  Tokens Tokenize(std::string_view expression) const;
  // Returns the tokens in reverse Polish order.
  Tokens ShuntingYard(std::string_view expression) const { return ShuntingYard(Tokenize(expression)); }
  Tokens ShuntingYard(const Tokens& tokens) const;
  float Evaluate(std::string_view expression, const Variables* varValues = nullptr);
  float Evaluate(const Tokens& rpnTokens, const Variables* varValues = nullptr);

  // The name is trimmed, and its case does not count; -1 arguments means any number. A name that is taken throws
  // InvalidOperationException, unless `force` is set.
  void AddFunction(std::string_view name, int numArguments, Evaluator evaluator, bool force = false);

 private:
  struct Function {
    int NumArguments;
    Evaluator Evalueator;
  };
  struct Buffers {
    Tokens tokens, ordered, waiting;
    std::vector<float> values;
  };
  void Tokenize(std::string_view expression, Tokens& tokens) const;
  void CountArguments(Tokens& tokens) const;
  const Function& GetFunction(const std::string& name) const;
  void CheckArgumentCount(const Token& call) const;
  float Run(const Tokens& rpnTokens, const Variables* varValues, std::vector<float>& values) const;

  std::unordered_map<std::string, Function> _functions;
  Buffers _buffers;
  bool _doCache;
};

}  // namespace Kestrum::Nimbo::Math
