/*
 * Turns one-line cases into instructions, runs them and writes their outcome as text again. A line
 * is cut into words, the first names the class, and each other word is parsed according to the
 * type of the field that it names. Step then evaluates the instruction and compares its variables,
 * shown as text, before and after. Scene texts take a path of their own: LoadScript expands the
 * short forms and Load puts a copy into the scene.
 */
#include "scripting/quilox/lib/instructions/tests/Cases.h"

#include <fmt/format.h>

#include "engine/core/text/Text.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/text/Regex.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/variables/VariablesUtil.h"

namespace instructions_test {
namespace {

using Quillfox::Instruction;
using Quillfox::UntypedList;
using rt::Box;

// Cuts at the separators that stand outside quotes and brackets.
std::vector<std::string> Cut(const std::string& text, char separator) {
  // An empty text has no parts, so that [] becomes a list without items. Otherwise there is one
  // part more than there are cuts: "1," gives "1" and an empty part.
  std::vector<std::string> parts(text.empty() ? 0 : 1);
  int depth = 0;
  bool isQuoted = false;
  for (char c : text) {
    // Quotes and brackets stay in the part, since ParseValue tells the kind of a value by its
    // first character. Brackets within quotes do not count towards the depth.
    isQuoted ^= c == '\'';
    if (!isQuoted) depth += (c == '(' || c == '[') - (c == ')' || c == ']');
    if (c == separator && depth == 0 && !isQuoted)
      parts.emplace_back();
    else
      parts.back() += c;
  }
  return parts;
}

Box ParseVector(const std::string& numbers, const rt::Type* wanted) {
  rt::Vector4 v;
  // The count of numbers read picks the type unless the field asks for a colour or a quaternion:
  // (1,2) is a Vector2, (1,2,3) a Vector3. A quaternion may be given as three Euler angles or as
  // its four components.
  int size = std::sscanf(numbers.c_str(), "%f,%f,%f,%f", &v.x, &v.y, &v.z, &v.w);
  if (wanted == &rt::TypeOf<rt::Color>()) return rt::Color{v.x, v.y, v.z, v.w};
  if (wanted == &rt::TypeOf<rt::Quaternion>())
    return size == 3 ? rt::Quaternion::Euler(v.XYZ()) : rt::Quaternion{v.x, v.y, v.z, v.w};
  return size == 2 ? Box(rt::Vector2{v.x, v.y}) : size == 3 ? Box(v.XYZ()) : Box(v);
}

Box ParseObject(const std::string& text, const rt::Type* wanted) {
  std::vector<std::string> parts = Cut(text, ':');
  rt::Ref<rt::SceneObject> object = rt::SceneObject::Find(parts[0]);
  if (!object) throw rt::ArgumentException("no object " + text);
  // A class named in the text goes before the wanted type. Only a bare @path is turned into the
  // transform, blackboard or logic unit that the field needs.
  if (parts.size() > 1) return object->GetComponent(*rt::Type::Find(parts[1]));
  if (wanted == &rt::Transform::StaticType()) return object->GetTransform();
  if (wanted == &Quillfox::Blackboard::StaticType())
    return object->GetComponent<Quillfox::IBlackboardContainer>()->GetBlackboard();
  if (wanted == &Quillfox::IBasicLogicUnit::StaticType()) return object->GetComponent<Quillfox::ILogicUnitContainer>();
  return object;
}

// Declared ahead because lists and values parse each other.
Box ParseValue(const std::string& text, const rt::Type* wanted);

Box ParseList(const std::string& text, const rt::Type* wanted) {
  std::vector<Box> items;
  // Items are read without a wanted type, so that each goes by its own spelling: 1 is an integer
  // and 1.0 a float, whatever list is to hold them.
  for (const std::string& item : Cut(text, ',')) items.push_back(ParseValue(item, nullptr));
  if (!wanted) {
    // With no list type asked for, the first item decides, and an empty list becomes one of
    // integers.
    Box first = items.empty() ? Box(0) : items[0];
    // The list's type is found by name: the reference class for an integer, IntRef, leads to
    // IntListRef, whose value type is the list to make.
    std::string_view single = Quillfox::VariablesUtil::GetVarRefType(*first.GetType())->GetFullName();
    wanted = Quillfox::VariablesUtil::GetValueType(*rt::Type::Find(rt::Replace(single, "Ref", "ListRef")));
  }
  auto list = rt::Cast<UntypedList>(wanted->Make());
  for (const Box& item : items) list->AddRaw(item);
  return list;
}

Box ParseValue(const std::string& text, const rt::Type* wanted) {
  // For a single character such as 7 the length wraps round to the largest size_t, and substr
  // gives an empty text. An empty text throws here.
  std::string inner = text.substr(1, text.size() - 2);
  if (text == "none") return {};
  if (text == "true" || text == "false") return text == "true";
  if (text[0] == '\'') return inner;
  if (text[0] == '(') return ParseVector(inner, wanted);
  if (text[0] == '[') return ParseList(inner, wanted);
  if (text[0] == '@') return ParseObject(text.substr(1), wanted);
  // The n catches nan and inf, which stoi would refuse; `none` has been dealt with above. A float
  // field takes 7 as 7.0.
  bool isFloat = wanted == &rt::TypeOf<float>() || text.find_first_of(".n") != text.npos;
  return isFloat ? Box(std::stof(text)) : Box(std::stoi(text));
}

// For a field of any kind, `none` is a text.
Variable ParseVariable(const std::string& text, const rt::Type& type) {
  if (text == "null") return nullptr;
  // An abstract class means a field of any kind. There is nothing to make from it, so the value's
  // own type picks the variable below.
  auto typed = type.IsAbstract() ? nullptr : rt::Cast<Quillfox::VariableReferenceBase>(type.Make());
  bool isReadOnly = text[0] == '!';
  // The value is parsed with the field's value type even when it is read-only, so that !7 in a
  // float field still becomes a float variable.
  Box value = ParseValue(text.substr(isReadOnly), typed ? &typed->GetValueType() : nullptr);
  if (typed && !isReadOnly) return typed->GetRefType()->SetRawValue(value), typed;
  return Quillfox::VRef::Basic::CreateInstance(value.IsEmpty() ? rt::TypeOf<std::string>() : *value.GetType(), value,
                                               isReadOnly);
}

template <class F>
void ForEachField(rt::Object& owner, F visit) {
  for (const auto& ancestor : owner.GetType().GetAncestors()) {
    // A field's address counts from the part of the object that declares it, which need not begin
    // where the object does. Hence the cast to the declaring class before AddressIn.
    for (const rt::Member& field : ancestor.type->GetOwnMembers())
      if (field.kind == rt::MemberKind::Field) visit(field, field.AddressIn(rt::Type::Cast(&owner, *ancestor.type)));
  }
}

void SetField(const rt::Type& type, void* address, const std::string& text) {
  if (type.GetKind() == rt::Kind::Enum) {
    *static_cast<int*>(address) = int(rt::EnumNumber(type, text, false).value());
  } else if (type.GetKind() == rt::Kind::Ref) {
    type.Assign(address, ParseVariable(text, type.GetContainer().element()));
  } else if (type.GetKind() == rt::Kind::List) {
    // Each item becomes a variable of its own and is added behind those that the field already
    // holds.
    for (const std::string& item : Cut(text.substr(1, text.size() - 2), ','))
      static_cast<std::vector<Variable>*>(address)->push_back(
          ParseVariable(item, Quillfox::VariablesUtil::varRefType()));
  } else {
    type.Assign(address, ParseValue(text, &type));
  }
}

// Keeps the variables as text under their field names, in alphabetical order, which is also the
// order in an outcome. Fields that hold no variable are left out.
std::map<std::string, std::string> ShowVariables(Instruction& instruction) {
  std::map<std::string, std::string> shown;
  ForEachField(instruction, [&](const rt::Member& field, void* address) {
    auto variable = rt::Cast<Quillfox::VariableReferenceBase>(Box(field.GetType(), address).GetObject());
    if (variable) shown[field.name] = Show(variable->GetRawValue());
  });
  return shown;
}

}  // namespace

std::string Show(const Box& value) {
  if (value.IsEmpty()) return "none";
  if (value.Is<bool>()) return value.Get<bool>() ? "true" : "false";
  if (value.Is<std::string>()) return "'" + value.ToString() + "'";
  // Four digits and the cut at 0.0001 hide rounding: 3.14159 shows as 3.142, and -0.00004 as 0
  // without a sign. A nan is written by hand because its sign could show too.
  if (const float* number = value.TryGet<float>())
    return std::isnan(*number) ? "nan" : fmt::format("{:.4g}", std::abs(*number) < 1e-4f ? 0 : *number);
  if (auto object = rt::Cast<rt::EngineObject>(value.GetObject())) return "@" + object->GetName();
  std::vector<std::string> parts;
  if (auto list = rt::Cast<UntypedList>(value.GetObject())) {
    for (int i = 0; i < list->GetCount(); ++i) parts.push_back(Show(list->GetRaw(i)));
    return "[" + rt::Join(",", parts) + "]";
  }
  if (value.GetType()->GetKind() != rt::Kind::Record) return value.ToString();
  // Reads a record as nothing but floats, so 12 bytes give three numbers. A record with members of
  // another type would show nonsense.
  for (size_t i = 0; i < value.GetType()->GetSize() / sizeof(float); ++i)
    parts.push_back(Show(static_cast<const float*>(value.GetData())[i]));
  return "(" + rt::Join(",", parts) + ")";
}

InstructionTest::InstructionTest() : _owner(rt::New<rt::SceneObject>("owner")) {}

InstructionTest::~InstructionTest() {
  // Each instruction goes before the collector that it was initialised with, and both go before
  // the scene that holds their owner.
  for (const auto& [instruction, collector] : _collectors) instruction->Dispose(), collector->Dispose();
  rt::SceneManager::Reset();
}

rt::Ref<Instruction> InstructionTest::MakeInstruction(const std::string& line) {
  std::vector<std::string> words = Cut(line, ' ');
  std::string name = "Quillfox.Lib." + words[0];
  // The prefix goes behind the last dot, so Number2Operation is looked up as
  // Quillfox.Lib.IN_Number2Operation.
  const rt::Type* type = rt::Type::Find(name.insert(name.rfind('.') + 1, "IN_"));
  if (!type) throw rt::ArgumentException("no class " + name);
  auto instruction = rt::Cast<Instruction>(type->Make());
  // Gives each empty reference field a fresh object, except those marked ByReference, which may
  // stay empty. It has to come before the words of the line, or `null` could not empty a field
  // again.
  ForEachField(*instruction, [](const rt::Member& field, void* address) {
    const rt::Type& type = field.GetType();
    if (type.GetKind() == rt::Kind::Ref && !field.Find(rt::ByReference) && !type.GetContainer().get(address))
      type.Assign(address, type.GetContainer().element().Make());
  });
  for (const std::string& word : std::span(words).subspan(1)) {
    // Only the first equals sign separates, so a value may contain others.
    size_t sign = word.find('=');
    auto field = type->FindField(word.substr(0, sign));
    if (!field) throw rt::ArgumentException("no field for " + word);
    SetField(field->GetType(), field->AddressIn(rt::Type::Cast(instruction.Get(), *field.owner)),
             word.substr(sign + 1));
  }
  return instruction;
}

void InstructionTest::Put(const rt::Ref<rt::Object>& object, const std::string& field, const Box& value) {
  auto found = object->GetType().FindField(field);
  found->Set(rt::Type::Cast(object.Get(), *found.owner), value);
}

std::string InstructionTest::Step(const rt::Ref<Instruction>& instruction, float seconds) {
  // An instruction not met before gets an empty entry here, which is how its first step is known.
  // Later steps find the collector and do not initialise it again.
  rt::Ref<Quillfox::IErrorCollector>& collector = _collectors[instruction];
  if (!collector) {
    collector = Quillfox::CentralErrorProcessor::CreateCollector(_owner);
    instruction->RuntimeInitialize(nullptr, {_owner, collector}, false);
  }
  std::string outcome;
  // An instruction that cannot evaluate and reports no error has an empty outcome.
  if (instruction->CanEvaluate()) {
    auto before = ShowVariables(*instruction);
    outcome = rt::EnumName(instruction->Evaluate({1, 1, seconds, seconds}));
    for (const auto& [name, value] : ShowVariables(*instruction))
      if (value != before[name]) outcome += " " + name + "=" + value;
  }
  if (collector->GetErrors().empty()) return outcome;
  // The first error replaces the whole outcome. Nothing here empties the collector, so later steps
  // go on giving that error for as long as it is kept.
  std::exception_ptr error = collector->GetErrors().front()->GetException();
  return "Error " + rt::Replace(rt::TypeNameOf(error), "Exception", "") + " " + rt::MessageOf(error);
}

void InstructionTest::Check(std::initializer_list<Case> cases) {
  for (auto [line, expected] : cases) {
    std::string outcome = Run(line);
    // Only an error may match by its start. Any other outcome must be equal, so "Success" alone
    // does not pass when a variable has changed as well.
    if (outcome.starts_with("Error") && outcome.starts_with(expected)) continue;
    EXPECT_EQ(outcome, expected) << line;
  }
}

rt::Ref<rt::SceneObject> InstructionTest::Load(const std::string& text) {
  auto original = rt::SceneReader(rt::ContentText(text, "test.scene"), nullptr).ReadObjects().at(0);
  auto copy = rt::Copy(original);
  // Only the copy is to remain, as tests look objects up by name.
  rt::DestroyImmediate(original);
  return copy;
}

rt::Ref<rt::SceneObject> InstructionTest::LoadScript(std::string text) {
  // The order matters: the last pattern would also match the forms with $ and @. <Int 3> becomes
  // !Quillfox.IntRef {_referenceType: !Quillfox.BasicIntRefType {val: 3}}. A constant ends at the
  // first closing angle bracket and so cannot contain one.
  const char* const forms[][2] = {
      {R"(<(\w+) \$(\w+)>)", "Blackboard$1RefType {refInfo: {place: Target targetObject: &board key: $2}}"},
      {R"(<(\w+) @(\w+)\.(\w+)>)", "CompVal$1RefType {targetObject: &$2 propertyName: $3}"},
      {R"(<(\w+) ([^>]+)>)", "Basic$1RefType {val: $2}"}};
  for (auto [form, source] : forms)
    text = rt::Regex(form).Replace(text, fmt::format("!Quillfox.$1Ref {{_referenceType: !Quillfox.{}}}", source));
  return Load(text);
}

rt::Ref<Quillfox::Blackboard> InstructionTest::BoardOf(const std::string& path) {
  return Find(path)->GetComponent<Quillfox::IBlackboardContainer>()->GetBlackboard();
}

}  // namespace instructions_test
