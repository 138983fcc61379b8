/*
 * Turns shader text into a Shader and finds shaders by name. The reader goes line by line: lines
 * before the first pass describe the shader, later ones belong to the pass begun last, and at the
 * end the result is checked and completed. A shader that was read is entered in a process-wide
 * table of names. A lookup first makes sure that the built-in shaders are read, then tries the
 * table, the built-in list and last the loader for files.
 */
#include "engine/graphics/Shader.h"

#include "engine/core/Describe.h"
#include "engine/graphics/ShaderFiles.h"
#include "engine/graphics/ShaderText.h"
#include "engine/graphics/Texture2D.h"

namespace rt {

// Writes straight into the private fields of the shader it is given, which must outlive it. One
// reader serves one text.
class ShaderReader {
 public:
  ShaderReader(Shader& shader, std::string_view text, std::string_view fileName)
      : _shader(shader), _text(text, fileName) {}

  void Read() {
    while (_text.ReadLine()) {
      // Tested before the other words, so an include works in the head as well as inside a pass.
      if (_text.Word(0) == "include")
        _text.Include(_text.Word(1));
      else if (_shader._passes.empty())
        ReadHeadLine();
      else
        ReadPassLine(_shader._passes.back());
    }
    if (_shader.GetName().empty()) _text.Refuse("it has no name");
    if (_shader._passes.empty()) _text.Refuse("it has no pass");
    // Done after the last line because a pass may give its code and tags in any order. The test
    // for missing code must come before the shared code is put in front, since after that the
    // strings might not be empty.
    for (auto& pass : _shader._passes) {
      if (pass.vertex.empty() || pass.fragment.empty()) _text.Refuse("the pass '" + pass.name + "' lacks code");
      if (auto tag = pass.tags.find("LightMode"); tag != pass.tags.end()) pass.lightMode = tag->second;
      pass.vertex = _shared + pass.vertex;
      pass.fragment = _shared + pass.fragment;
    }
  }

 private:
  void ReadHeadLine() {
    const std::string& word = _text.Word(0);
    if (word == "shader")
      _shader.SetName(_text.Word(1));
    else if (word == "queue")
      _shader._renderQueue = ReadQueue();
    else if (word == "property")
      ReadProperty();
    else if (word == "tag")
      _shader._tags[_text.Word(1)] = _text.Word(2);
    else if (word == "shared:")
      _shared = _text.ReadCode();
    else if (word == "pass")
      _shader._passes.push_back({.name = _text.Word(1)});
    else
      _text.Refuse("unknown word '" + word + "'");
  }

  int ReadQueue() {
    const std::string& word = _text.Word(1);
    if (word == "Background") return RenderQueue::Background;
    if (word == "Geometry") return RenderQueue::Geometry;
    if (word == "AlphaTest") return RenderQueue::AlphaTest;
    if (word == "Transparent") return RenderQueue::Transparent;
    if (word == "Overlay") return RenderQueue::Overlay;
    // Anything but the five names must be a number from 0 to 5000, which allows places in between,
    // such as 2001 just after Geometry.
    return _text.Integer(1, 0, 5000);
  }

  void ReadProperty() {
    const std::string &type = _text.Word(1), &name = _text.Word(2);
    ShaderValues& defaults = _shader._defaults;
    if (type == "texture") {
      const std::string& color = _text.Word(3);
      if (color != "white" && color != "black" && color != "clear") _text.Refuse("unknown texture '" + color + "'");
      defaults.SetTexture(name, color == "white"   ? Texture2D::White()
                                : color == "black" ? Texture2D::Black()
                                                   : Texture2D::Clear());
    } else if (type == "float") {
      defaults.Set(name, _text.Number(3));
    } else if (type == "int") {
      defaults.Set(name, _text.Integer(3, INT32_MIN, INT32_MAX));
    } else if (type == "color" || type == "vector") {
      defaults.Set(name, Vector4{_text.Number(3), _text.Number(4), _text.Number(5), _text.Number(6)});
    } else {
      _text.Refuse("unknown type '" + type + "'");
    }
  }

  void ReadPassLine(ShaderPass& pass) {
    const std::string& word = _text.Word(0);
    // Adding to the list may move the passes and leave the reference dangling, so it isn't used
    // after this. Read fetches the last pass anew for each line.
    if (word == "pass")
      _shader._passes.push_back({.name = _text.Word(1)});
    else if (word == "tag")
      pass.tags[_text.Word(1)] = _text.Word(2);
    else if (word == "cull")
      pass.state.cull = _text.Value<CullMode>(1);
    else if (word == "blend")
      ReadBlend(pass.state.blend);
    else if (word == "depth")
      pass.state.depth = {_text.Value<CompareFunction>(1), IsOn(2)};
    else if (word == "stencil")
      ReadStencil(pass.state.stencil);
    else if (word == "colors")
      pass.state.colorMask = ReadColorMask();
    else if (word == "offset")
      pass.state.offsetFactor = _text.Number(1), pass.state.offsetUnits = _text.Number(2);
    else if (word == "variants")
      ReadVariants(pass);
    else if (word == "vertex:")
      pass.vertex = _text.ReadCode();
    else if (word == "fragment:")
      pass.fragment = _text.ReadCode();
    else
      _text.Refuse("unknown word '" + word + "'");
  }

  bool IsOn(size_t index) {
    const std::string& word = _text.Word(index);
    if (word != "on" && word != "off") _text.Refuse("'" + word + "' is neither on nor off");
    return word == "on";
  }

  void ReadBlend(BlendState& blend) {
    // Two factors count for colour and alpha alike; a second pair then replaces those for alpha.
    blend.source = blend.sourceAlpha = _text.Value<BlendFactor>(1);
    blend.destination = blend.destinationAlpha = _text.Value<BlendFactor>(2);
    if (_text.GetWordCount() >= 5) {
      blend.sourceAlpha = _text.Value<BlendFactor>(3);
      blend.destinationAlpha = _text.Value<BlendFactor>(4);
    }
    // The line's own word and one or two pairs of factors make 3 or 5 words. An even count, 4 or
    // 6, therefore means that an operation stands at the end.
    if (_text.GetWordCount() % 2 == 0) blend.operation = _text.Value<BlendOperation>(_text.GetWordCount() - 1);
  }

  // stencil Equal 1 Keep [Keep Keep [255 255]]: test, reference, on pass, on fail, on depth fail, masks.
  void ReadStencil(StencilState& stencil) {
    stencil.enabled = true;
    stencil.test = _text.Value<CompareFunction>(1);
    stencil.reference = static_cast<uint8_t>(_text.Integer(2, 0, 255));
    stencil.pass = _text.Value<StencilOperation>(3);
    // The optional parts come in pairs: a fifth word calls for a sixth, and a seventh for an
    // eighth. What is left out keeps the defaults of StencilState.
    if (_text.GetWordCount() > 4) {
      stencil.fail = _text.Value<StencilOperation>(4);
      stencil.depthFail = _text.Value<StencilOperation>(5);
    }
    if (_text.GetWordCount() > 6) {
      stencil.readMask = static_cast<uint8_t>(_text.Integer(6, 0, 255));
      stencil.writeMask = static_cast<uint8_t>(_text.Integer(7, 0, 255));
    }
  }

  uint8_t ReadColorMask() {
    uint8_t mask = 0;
    for (char channel : _text.Word(1)) {
      // The place in the string is the bit: R is 1, G 2, B 4 and A 8, so "RGB" gives 7. The 0 is
      // accepted but sets no bit, so that "0" alone turns off all colour writes.
      size_t bit = std::string_view("RGBA0").find(channel);
      if (bit == std::string_view::npos) _text.Refuse("unknown colour channel '" + std::string(1, channel) + "'");
      if (bit < 4) mask |= 1 << bit;
    }
    return mask;
  }

  void ReadVariants(ShaderPass& pass) {
    std::vector<int>& choice = pass.variants.emplace_back();
    // Each line adds one choice, in the order written. "_" becomes 0, which stands for no keyword
    // and can't clash with a name, as PropertyId numbers names from 1: "_ GRAY" gives 0 and the id
    // of GRAY.
    for (size_t i = 1; i < _text.GetWordCount(); ++i)
      choice.push_back(_text.Word(i) == "_" ? 0 : PropertyId(_text.Word(i)).value);
    if (choice.size() < 2) _text.Refuse("a choice needs two variants");
  }

  Shader& _shader;
  ShaderText _text;
  std::string _shared;
};

namespace {
// Built-in shaders stay; the others belong to whoever loaded them.
struct KnownShaders {
  std::vector<Ref<Shader>> builtIn;
  // Weak, so the table doesn't keep a shader alive. The transparent comparison lets a string_view
  // be looked up without making a string.
  std::map<std::string, WeakRef<Shader>, std::less<>> byName;
};
KnownShaders& GetKnownShaders() {
  static KnownShaders shaders;
  return shaders;
}
}  // namespace

Ref<Shader> Shader::Parse(std::string_view text, std::string_view fileName) {
  auto shader = New<Shader>();
  shader->_fileName = fileName;
  ShaderReader(*shader, text, fileName).Read();
  // Entered only after reading has succeeded, so a refused text never takes a name. A later shader
  // of the same name replaces the earlier one here.
  GetKnownShaders().byName[shader->GetName()] = shader;
  return shader;
}

Ref<Shader> Shader::Find(std::string_view name) {
  KnownShaders& known = GetKnownShaders();
  // The built-in shaders are read on the first lookup. Parse enters them in the table as well,
  // while this list holds the references that keep them.
  if (known.builtIn.empty()) {
    for (const char* text : GetBuiltInShaders()) known.builtIn.push_back(Parse(text, "built-in"));
  }
  auto found = known.byName.find(name);
  if (found != known.byName.end()) {
    // An entry can outlast its shader. The lock then gives nothing and the search goes on below.
    Ref<Shader> shader = found->second.Lock();
    if (shader) return shader;
  }
  // A loaded shader may have stood in front of a built-in one.
  for (auto& shader : known.builtIn) {
    if (shader->GetName() == name) return shader;
  }
  auto load = ShaderFiles::Get().loadShader;
  // The last resort; without a loader the name counts as unknown and the result is null.
  return load ? load(name) : nullptr;
}

int Shader::FindPass(std::string_view name) const {
  // Where several passes share a name, the first one is found.
  for (size_t i = 0; i < _passes.size(); ++i) {
    if (_passes[i].name == name) return static_cast<int>(i);
  }
  return -1;
}

RT_CLASS(Shader, RT_BASES(GraphicsResource), RT_GETTER(RenderQueue));

}  // namespace rt
