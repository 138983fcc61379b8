#include "scripting/quilox/lib/instructions/StringInstructions.h"

#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/text/Regex.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_FloatToString, RT_BASES(BasicInstruction), RT_FIELD(number), RT_FIELD(precision), OUTPUT(target));
RT_CLASS(IN_StringConcat, RT_BASES(BasicInstruction), RT_FIELD(str), BY_REFERENCE(target), OUTPUT(result),
         RT_FIELD(targetAsPrefix));
RT_CLASS(IN_StringFormat, RT_BASES(BasicInstruction), RT_FIELD(format), BY_REFERENCE(list), OUTPUT(result),
         RT_FIELD(successAnyway));
RT_CLASS(IN_StringGetLength, RT_BASES(BasicInstruction), RT_FIELD(str), OUTPUT(result));
RT_CLASS(IN_StringIsEmpty, RT_BASES(ConditionBehavior), RT_FIELD(str), OUTPUT(result));
RT_CLASS(IN_StringJoin, RT_BASES(BasicInstruction), BY_REFERENCE(list), RT_FIELD(separator), OUTPUT(result),
         RT_FIELD(successAnyway));
RT_CLASS(IN_StringReplace, RT_BASES(BasicInstruction), OUTPUT(str), RT_FIELD(from), RT_FIELD(fromIsRegex),
         RT_FIELD(replacement));
RT_CLASS(IN_StringSplit, RT_BASES(BasicInstruction), RT_FIELD(source), RT_FIELD(separator), OUTPUT(result));
RT_CLASS(IN_StringSubStr, RT_BASES(BasicInstruction), RT_FIELD(str), RT_FIELD(startIndex), RT_FIELD(length),
         OUTPUT(result), RT_FIELD(clampLength), RT_FIELD(successAnyway));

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

EvalResult IN_FloatToString::OnEvaluate(const TimeSession&) {
  int digits = precision->GetValue();
  if (digits >= 0) target->SetValue(rt::ToText(Require(number, "number"), fmt::format("F{}", digits)));
  return EvalResult::Success;
}

EvalResult IN_StringConcat::OnEvaluate(const TimeSession&) {
  std::string text = TextOf(str);
  rt::Box value = Require(target, "target");
  if (!value.IsEmpty())
    result->SetValue(targetAsPrefix->GetValue() ? value.ToString() + text : text + value.ToString());
  return EvalResult::Success;
}

void IN_StringFormat::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  for (const rt::Ref<VariableReferenceBase>& argument : list) {
    if (argument) argument->Initialize(ctx.WithName("data"), onlyEssentials);
    VariableReferenceExtensions::CheckWritable(argument);
  }
}

Text IN_StringFormat::Fill() {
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

EvalResult IN_StringFormat::OnEvaluate(const TimeSession&) { return Deliver(Fill(), result, successAnyway); }

EvalResult IN_StringGetLength::OnEvaluate(const TimeSession&) {
  result->SetValue(int(rt::LengthInUnits(TextOf(str))));
  return EvalResult::Success;
}

EvalResult IN_StringIsEmpty::OnEvaluate(const TimeSession&) {
  result->SetValue(rt::IsBlank(TextOf(str)));
  return EvalResult::Success;
}

EvalResult IN_StringJoin::OnEvaluate(const TimeSession&) {
  auto items = Fields::ListIn(list);
  std::vector<std::string> texts;
  for (int i = 0; items && i < items->GetCount(); ++i) texts.push_back(items->GetRaw(i).ToString());
  return Deliver(texts.empty() ? Text() : rt::Join(TextOf(separator), texts), result, successAnyway);
}

EvalResult IN_StringReplace::OnEvaluate(const TimeSession&) {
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

EvalResult IN_StringSplit::OnEvaluate(const TimeSession&) {
  Fields::ClearList(result);
  std::string text = TextOf(source), cut = TextOf(separator);
  if (rt::IsBlank(text)) return EvalResult::Failed;
  rt::Ref<List<Text>> pieces = result->GetValue();
  for (std::string& piece : cut.empty() ? std::vector{text} : rt::Split(text, cut)) pieces->Add(std::move(piece));
  return EvalResult::Success;
}

Text IN_StringSubStr::Cut() {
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

EvalResult IN_StringSubStr::OnEvaluate(const TimeSession&) { return Deliver(Cut(), result, successAnyway); }

}  // namespace Quillfox::Lib
