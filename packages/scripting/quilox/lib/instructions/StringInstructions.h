#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

// Work on texts. Lengths and places count 16-bit units, and numbers are written with a point in every language. Where
// an instruction has `successAnyway`, that turns its failure into an empty text.
namespace Quillfox::Lib {

class IN_FloatToString : public BasicInstruction {
  RT_OBJECT(IN_FloatToString)
  rt::Ref<FloatRef> number;
  rt::Ref<IntRef> precision;  // The digits after the point. When it is negative, nothing is written.
  rt::Ref<StringRef> target;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Puts the text of any value behind `str`, or before it. Nothing is written for an absent value.
class IN_StringConcat : public BasicInstruction {
  RT_OBJECT(IN_StringConcat)
  rt::Ref<StringRef> str;
  rt::Ref<VariableReferenceBase> target;
  rt::Ref<StringRef> result;
  rt::Ref<BoolRef> targetAsPrefix;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Fills a format such as "{0} of {1:F2}" from `list`. It fails for an empty or malformed format.
class IN_StringFormat : public BasicInstruction {
  RT_OBJECT(IN_StringFormat)
  rt::Ref<StringRef> format;
  std::vector<rt::Ref<VariableReferenceBase>> list;  // None of them may be read-only.
  rt::Ref<StringRef> result;
  rt::Ref<BoolRef> successAnyway = VRef::Basic::Bool(true);

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  Text Fill();
};

class IN_StringGetLength : public BasicInstruction {
  RT_OBJECT(IN_StringGetLength)
  rt::Ref<StringRef> str;
  rt::Ref<IntRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// White space counts as empty. Unlike other conditions, it succeeds whatever its answer.
class IN_StringIsEmpty : public ConditionBehavior {
  RT_OBJECT(IN_StringIsEmpty)
  rt::Ref<StringRef> str;
  rt::Ref<BoolRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Joins the texts of the items of any list. It fails when there are none.
class IN_StringJoin : public BasicInstruction {
  RT_OBJECT(IN_StringJoin)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<StringRef> separator, result;
  rt::Ref<BoolRef> successAnyway;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Changes `str` in place. After a pattern, the replacement may name its groups as in rt::Regex::Replace.
class IN_StringReplace : public BasicInstruction {
  RT_OBJECT(IN_StringReplace)
  rt::Ref<StringRef> str, from;
  rt::Ref<BoolRef> fromIsRegex;
  rt::Ref<StringRef> replacement;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Refills the list in `result` with the pieces, empty ones too. A blank text leaves it empty, and fails.
class IN_StringSplit : public BasicInstruction {
  RT_OBJECT(IN_StringSplit)
  rt::Ref<StringRef> source, separator;
  rt::Ref<StringListRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Fails for an empty text and a start behind the end. A piece that is too long is an error, unless either flag is set.
class IN_StringSubStr : public BasicInstruction {
  RT_OBJECT(IN_StringSubStr)
  rt::Ref<StringRef> str;
  rt::Ref<IntRef> startIndex, length;
  rt::Ref<StringRef> result;
  rt::Ref<BoolRef> clampLength, successAnyway;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  Text Cut();
};

}  // namespace Quillfox::Lib
