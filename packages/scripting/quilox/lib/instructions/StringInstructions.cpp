#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/text/Regex.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/variables/VRef.h"

// Work on texts. Lengths and places count 16-bit units, and numbers are written with a point in every language. Where
// an instruction has `successAnyway`, that turns its failure into an empty text.
namespace Quillfox::Lib {

namespace {

using Fields::TextOf;

// An absent text stands for a failure.
EvalResult Deliver(const Text& text, const rt::Ref<StringRef>& result, const rt::Ref<BoolRef>& successAnyway) {
  if (!text && !successAnyway->GetValue()) return EvalResult::Failed;
  result->SetValue(text.value_or(""));
  return EvalResult::Success;
}

std::string Required(const Text& text, const char* field) {
  if (!text) throw rt::ArgumentNullException(field);
  return *text;
}

}  // namespace

class IN_FloatToString : public BasicInstruction {
  RT_OBJECT(IN_FloatToString)
  rt::Ref<FloatRef> number;
  rt::Ref<IntRef> precision;  // The digits after the point. When it is negative, nothing is written.
  rt::Ref<StringRef> target;

  EvalResult OnEvaluate(const TimeSession&) override {
    int digits = precision->GetValue();
    if (digits >= 0) target->SetValue(rt::ToText(Require(number, "number"), fmt::format("F{}", digits)));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_FloatToString, RT_BASES(BasicInstruction), RT_FIELD(number), RT_FIELD(precision), OUTPUT(target));

// Puts the text of any value behind `str`, or before it. Nothing is written for an absent value.
class IN_StringConcat : public BasicInstruction {
  RT_OBJECT(IN_StringConcat)
  rt::Ref<StringRef> str;
  rt::Ref<VariableReferenceBase> target;
  rt::Ref<StringRef> result;
  rt::Ref<BoolRef> targetAsPrefix;

  EvalResult OnEvaluate(const TimeSession&) override {
    std::string text = TextOf(str);
    rt::Box value = Require(target, "target");
    if (!value.IsEmpty())
      result->SetValue(targetAsPrefix->GetValue() ? value.ToString() + text : text + value.ToString());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StringConcat, RT_BASES(BasicInstruction), RT_FIELD(str), BY_REFERENCE(target), OUTPUT(result),
         RT_FIELD(targetAsPrefix));

// Fills a format such as "{0} of {1:F2}" from `list`. It fails for an empty or malformed format.
class IN_StringFormat : public BasicInstruction {
  RT_OBJECT(IN_StringFormat)
  rt::Ref<StringRef> format;
  std::vector<rt::Ref<VariableReferenceBase>> list;  // None of them may be read-only.
  rt::Ref<StringRef> result;
  rt::Ref<BoolRef> successAnyway = VRef::Basic::Bool(true);

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    for (const rt::Ref<VariableReferenceBase>& argument : list) {
      if (argument) argument->Initialize(ctx.WithName("data"), onlyEssentials);
      VariableReferenceExtensions::CheckWritable(argument);
    }
  }
  EvalResult OnEvaluate(const TimeSession&) override { return Deliver(Fill(), result, successAnyway); }

 private:
  Text Fill() {
    std::string pattern = TextOf(format);
    if (pattern.empty()) return std::nullopt;
    std::vector<rt::Box> values;
    for (const rt::Ref<VariableReferenceBase>& argument : list)
      values.push_back(argument->GetIsValid() ? argument->GetRawValue() : rt::Box());
    try {
      return rt::Format(pattern, std::span<const rt::Box>(values));
    } catch (const rt::FormatException&) {
      return std::nullopt;
    }
  }
};
RT_CLASS(IN_StringFormat, RT_BASES(BasicInstruction), RT_FIELD(format), BY_REFERENCE(list), OUTPUT(result),
         RT_FIELD(successAnyway));

class IN_StringGetLength : public BasicInstruction {
  RT_OBJECT(IN_StringGetLength)
  rt::Ref<StringRef> str;
  rt::Ref<IntRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    result->SetValue(int(rt::LengthInUnits(TextOf(str))));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StringGetLength, RT_BASES(BasicInstruction), RT_FIELD(str), OUTPUT(result));

// White space counts as empty. Unlike other conditions, it succeeds whatever its answer.
class IN_StringIsEmpty : public ConditionBehavior {
  RT_OBJECT(IN_StringIsEmpty)
  rt::Ref<StringRef> str;
  rt::Ref<BoolRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    result->SetValue(rt::IsBlank(TextOf(str)));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StringIsEmpty, RT_BASES(ConditionBehavior), RT_FIELD(str), OUTPUT(result));

// Joins the texts of the items of any list. It fails when there are none.
class IN_StringJoin : public BasicInstruction {
  RT_OBJECT(IN_StringJoin)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<StringRef> separator, result;
  rt::Ref<BoolRef> successAnyway;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = Fields::ListIn(list);
    std::vector<std::string> texts;
    for (int i = 0; items && i < items->GetCount(); ++i) texts.push_back(items->GetRaw(i).ToString());
    return Deliver(texts.empty() ? Text() : rt::Join(TextOf(separator), texts), result, successAnyway);
  }
};
RT_CLASS(IN_StringJoin, RT_BASES(BasicInstruction), BY_REFERENCE(list), RT_FIELD(separator), OUTPUT(result),
         RT_FIELD(successAnyway));

// Changes `str` in place. After a pattern, the replacement may name its groups as in rt::Regex::Replace.
class IN_StringReplace : public BasicInstruction {
  RT_OBJECT(IN_StringReplace)
  rt::Ref<StringRef> str, from;
  rt::Ref<BoolRef> fromIsRegex;
  rt::Ref<StringRef> replacement;

  EvalResult OnEvaluate(const TimeSession&) override {
    std::string text = TextOf(str);
    if (text.empty()) return EvalResult::Success;
    std::string sought = Required(from->GetValue(), "from");
    if (fromIsRegex->GetValue()) {
      str->SetValue(rt::Regex(sought).Replace(text, Required(replacement->GetValue(), "replacement")));
    } else {
      if (sought.empty()) throw rt::ArgumentException("the text to replace is empty", "from");
      str->SetValue(rt::Replace(text, sought, TextOf(replacement)));
    }
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StringReplace, RT_BASES(BasicInstruction), OUTPUT(str), RT_FIELD(from), RT_FIELD(fromIsRegex),
         RT_FIELD(replacement));

// Refills the list in `result` with the pieces, empty ones too. A blank text leaves it empty, and fails.
class IN_StringSplit : public BasicInstruction {
  RT_OBJECT(IN_StringSplit)
  rt::Ref<StringRef> source, separator;
  rt::Ref<StringListRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    Fields::ClearList(result);
    std::string text = TextOf(source), cut = TextOf(separator);
    if (rt::IsBlank(text)) return EvalResult::Failed;
    rt::Ref<List<Text>> pieces = result->GetValue();
    for (std::string& piece : cut.empty() ? std::vector{text} : rt::Split(text, cut)) pieces->Add(std::move(piece));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StringSplit, RT_BASES(BasicInstruction), RT_FIELD(source), RT_FIELD(separator), OUTPUT(result));

// Fails for an empty text and a start behind the end. A piece that is too long is an error, unless either flag is set.
class IN_StringSubStr : public BasicInstruction {
  RT_OBJECT(IN_StringSubStr)
  rt::Ref<StringRef> str;
  rt::Ref<IntRef> startIndex, length;
  rt::Ref<StringRef> result;
  rt::Ref<BoolRef> clampLength, successAnyway;

  EvalResult OnEvaluate(const TimeSession&) override { return Deliver(Cut(), result, successAnyway); }

 private:
  Text Cut() {
    std::string text = TextOf(str);
    if (text.empty()) return std::nullopt;
    int64_t start = startIndex->GetValue(), rest = int64_t(rt::LengthInUnits(text)) - start;
    if (rest < 0) return std::nullopt;
    int64_t count = length->GetValue();
    if (count > rest && (clampLength->GetValue() || successAnyway->GetValue())) count = rest;
    if (start < 0) throw rt::ArgumentOutOfRangeException("startIndex");
    if (count < 0 || count > rest) throw rt::ArgumentOutOfRangeException("length");
    return rt::SliceUnits(text, start, count);
  }
};
RT_CLASS(IN_StringSubStr, RT_BASES(BasicInstruction), RT_FIELD(str), RT_FIELD(startIndex), RT_FIELD(length),
         OUTPUT(result), RT_FIELD(clampLength), RT_FIELD(successAnyway));

}  // namespace Quillfox::Lib
