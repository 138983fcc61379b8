/*
 * Puts texts on the screen through two printers, one for log lines and one for subtitles, each of
 * which loads its scene object when it first needs it. PrintScreen gives a text to the printer of
 * its type if that is on and its filter agrees, and otherwise queues it. Switching a printer or
 * changing its filter runs the queue past it again, so late settings still bring out early texts.
 * AddCheats restores the stored settings into the installed printer, and the panel's log switch
 * and filter page write each change back.
 */
#include "services/zqv/log/screen/NimboScreenPrinter.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Text.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Log::Default {

using ::ZQV::Cheat;

template <class Script>
static rt::Ref<Script> Instantiate(const char* path) {
  // The copy hangs under the core object, which must exist by then. Script has to sit on the
  // prefab's root, where GetComponent looks.
  const auto parent = ::Kestrum::Zaziv::Core3D::CoreObject::GetGO()->GetTransform();
  return rt::Copy(rt::Resources::Load<rt::SceneObject>(path), parent)->GetComponent<Script>();
}

// Shows one kind of text.
class IPrinter : public rt::Object {
  RT_LOCAL_OBJECT(IPrinter)
  int32_t LogFilter = 0;
  bool GetEnabled() const { return _enabled; }
  // Does nothing outside debug builds.
  void SetEnabled(bool value) {
    // An unchanged value stops here, so OnSwitched runs on real changes only and finds the new
    // value already in _enabled.
    if (!::ZQV::Sys::GetInfo()->IsDebugBuild() || value == _enabled) return;
    _enabled = value;
    OnSwitched();
  }
  virtual PrintScreenType GetPrintType() const = 0;
  void Print(const PrintScreenOptions& options) { BatchPrint({options}); }
  virtual void BatchPrint(const std::vector<PrintScreenOptions>& contents) = 0;
  virtual void Clear() = 0;

 protected:
  virtual void OnSwitched() = 0;
  bool _enabled = false;
};

// One line of the log.
class ContentLabel : public rt::Component {
  RT_OBJECT(ContentLabel)
  void SetText(const std::string& text) { _label->SetText(text); }

 private:
  rt::Ref<rt::Text> _label;
};

// Stacks the latest lines, the newest on top. A new line takes the oldest one's object.
class LogPrinterScript : public rt::Behaviour {
  RT_OBJECT(LogPrinterScript)
  int32_t maxLines = 5;
  void SetVisible(bool value) { GetSceneObject()->SetActive(value); }
  void Append(const std::string& content) {
    // At least one line is kept even if maxLines is 0 or less; the rotation and front() below need
    // a label to work on.
    const size_t lines = std::max(maxLines, 1);
    KeepLabelCount(lines);
    if (_labels.size() < lines) _labels.push_back(CreateLabel());
    // Brings the last label to the front: from [c b a] it makes [a c b], and a's object then shows
    // the new text. A label just made stands last as well, so both cases take this path.
    std::rotate(_labels.begin(), _labels.end() - 1, _labels.end());
    _labels.front()->GetTransform()->SetAsFirstSibling();
    _labels.front()->SetText(content);
    _dirty = 2;
  }
  // Of more texts than there are lines, the first ones are shown.
  void BatchAppend(const std::vector<std::string>& contents) {
    for (size_t i = 0; i < std::min<size_t>(contents.size(), std::max(maxLines, 1)); ++i) Append(contents[i]);
  }
  void Clear() { KeepLabelCount(0); }

 protected:
  void OnFrame() override {
    // Append sets 2, so the first frame counts down to 1 and the second rebuilds the layout. Each
    // further Append starts the count again.
    if (_dirty > 0 && --_dirty == 0) rt::Layout::MarkForRebuild(*_container);
  }

 private:
  void KeepLabelCount(size_t count) {
    for (; _labels.size() > count; _labels.pop_back()) rt::Destroy(_labels.back()->GetSceneObject());
  }
  rt::Ref<ContentLabel> CreateLabel() {
    const auto line = rt::Copy(_labelPrefab, _container);
    line->SetActive(true);
    return line->GetComponentInChildren<ContentLabel>();
  }

  rt::Ref<rt::RectTransform> _container;
  rt::Ref<rt::SceneObject> _labelPrefab;
  std::vector<rt::Ref<ContentLabel>> _labels;  // the top one first
  int32_t _dirty = 0;                          // frames until the lines are arranged
};

class SubtitlePrinterScript : public rt::Behaviour {
  RT_OBJECT(SubtitlePrinterScript)
  // Seconds for a text that names no time.
  static inline float hideTimer = 3;
  void ShowText(const std::string& text, float timer) {
    _label->SetText(text);
    _timer = timer > 0 ? timer : hideTimer;
    GetSceneObject()->SetActive(true);
  }
  // The timer must stay above zero, since OnFrame takes zero for nothing to hide; the next frame
  // of ordinary length uses it up.
  void HideSoon() { _timer = 0.0001f; }

 protected:
  void OnFrame() override {
    // Unscaled time keeps a subtitle's length the same while the game is paused or slowed. Once
    // hidden, the timer is at or below zero and the test does no more.
    if (_timer > 0 && (_timer -= rt::Time::GetUnscaledDeltaTime()) <= 0) GetSceneObject()->SetActive(false);
  }

 private:
  rt::Ref<rt::Text> _label;
  float _timer = 0;
};

class LogPrinter : public IPrinter {
  RT_LOCAL_OBJECT(LogPrinter, IPrinter)
  static inline int32_t MaxLines = 12;
  PrintScreenType GetPrintType() const override { return PrintScreenType::Log; }
  void BatchPrint(const std::vector<PrintScreenOptions>& contents) override {
    if (!_script || !_enabled) return;
    std::vector<std::string> texts;
    for (const PrintScreenOptions& options : contents) texts.push_back(options.content);
    _script->maxLines = MaxLines;
    _script->BatchAppend(texts);
  }
  void Clear() override {
    if (_script) _script->Clear();
  }

 private:
  void OnSwitched() override {
    // Loaded when first switched on and kept from then on; switching off only hides it, so its
    // lines are there again later.
    if (!_script && _enabled) _script = Instantiate<LogPrinterScript>("NimboPrintScreen/LogPrinter");
    if (_script) _script->SetVisible(_enabled);
  }
  rt::Ref<LogPrinterScript> _script;
};

class SubtitlePrinter : public IPrinter {
  RT_LOCAL_OBJECT(SubtitlePrinter, IPrinter)
  PrintScreenType GetPrintType() const override { return PrintScreenType::Subtitle; }
  // Shows the last of them.
  void BatchPrint(const std::vector<PrintScreenOptions>& contents) override {
    // PrintQueued may pass an empty batch, on which back() would be undefined.
    if (!_enabled || contents.empty()) return;
    if (!_script) _script = Instantiate<SubtitlePrinterScript>("NimboPrintScreen/SubtitlePrinter");
    _script->ShowText(contents.back().content, contents.back().timeout);
  }
  void Clear() override {
    if (_script) _script->HideSoon();
  }

 private:
  void OnSwitched() override {
    if (!_enabled) Clear();
  }
  rt::Ref<SubtitlePrinterScript> _script;
};

namespace {

constexpr size_t kQueueLength = 20;
// 23 is 1 + 2 + 4 + 16, every LogFilter bit but Qastel's 8.
constexpr int32_t kAllButQastel = 23;

rt::Ref<::ZQV::Save::IRegion> GetSettings() { return ::ZQV::Save::GetRegions()->Get(".nimbo", ".nimbo"); }
rt::Ref<NimboScreenPrinter> GetInstalled() { return rt::Cast<NimboScreenPrinter>(::ZQV::Log::GetScreenPrinter()); }

// A filter of 0 or less on either side means no restriction. Otherwise one shared bit is enough:
// 23 & 4 is 4 and passes, 23 & 8 is 0 and does not.
bool Takes(const IPrinter& printer, const PrintScreenOptions& options) {
  return printer.GetEnabled() && printer.GetPrintType() == options.type &&
         (printer.LogFilter < 1 || options.filter < 1 || (printer.LogFilter & options.filter) != 0);
}

// The first read stores the usual value, so the key exists afterwards. T comes from that argument
// and must fit what is stored.
template <class T>
T ReadOrStore(const char* key, T usual) {
  const auto settings = GetSettings();
  if (!settings->Has(key)) settings->SetValue(key, usual);
  return settings->GetValue<T>(key);
}

}  // namespace

NimboScreenPrinter::NimboScreenPrinter() : _printers{rt::New<LogPrinter>(), rt::New<SubtitlePrinter>()} {}
NimboScreenPrinter::~NimboScreenPrinter() = default;

IPrinter* NimboScreenPrinter::Find(PrintScreenType pst) const {
  for (const auto& printer : _printers)
    if (printer->GetPrintType() == pst) return printer.Get();
  return nullptr;
}

void NimboScreenPrinter::PrintScreen(const PrintScreenOptions& options) {
  if (IPrinter* printer = Find(options.type); printer && Takes(*printer, options)) return printer->Print(options);
  // With 20 waiting, the oldest makes room for the new one. Texts of a type without a printer wait
  // here too until they are pushed out.
  if (_queuedContents.size() == kQueueLength) _queuedContents.erase(_queuedContents.begin());
  _queuedContents.push_back(options);
}

void NimboScreenPrinter::PrintQueued(IPrinter& printer) {
  std::vector<PrintScreenOptions> taken;
  // The queue is emptied first because refused texts are pushed back into it during the loop;
  // iterating over it directly would break. Both lists keep the order of arrival.
  for (PrintScreenOptions& options : std::exchange(_queuedContents, {}))
    (Takes(printer, options) ? taken : _queuedContents).push_back(std::move(options));
  printer.BatchPrint(taken);
}

void NimboScreenPrinter::Clear(std::optional<PrintScreenType> pst) {
  // Waiting texts stay in the queue and can still appear after this.
  for (const auto& printer : _printers)
    if (!pst || printer->GetPrintType() == pst) printer->Clear();
}

bool NimboScreenPrinter::GetEnable(PrintScreenType pst) const { return Find(pst) && Find(pst)->GetEnabled(); }
int32_t NimboScreenPrinter::GetLogFilter(PrintScreenType pst) const { return Find(pst) ? Find(pst)->LogFilter : 0; }

void NimboScreenPrinter::SetEnable(PrintScreenType pst, bool enable) {
  IPrinter* printer = Find(pst);
  if (!printer) return;
  printer->SetEnabled(enable);
  PrintQueued(*printer);
}

void NimboScreenPrinter::SetLogFilter(PrintScreenType pst, int32_t logFilter) {
  IPrinter* printer = Find(pst);
  if (!printer) return;
  printer->LogFilter = logFilter;
  PrintQueued(*printer);
}

void NimboScreenPrinter::AddCheats() {
  using enum PrintScreenType;
  const auto printer = GetInstalled();
  if (!printer) return;
  const int32_t filter = ReadOrStore(SAVE_KEY, kAllButQastel);
  printer->SetEnable(Log, ReadOrStore(LOG_PRINTER_KEY, false));
  printer->SetLogFilter(Log, filter);
  const bool isChinese = ::ZQV::Sys::GetInfo()->GetLanguage() == "zh";
  // The log switch is stored for the next start; the subtitle switch below is not.
  auto switchLog = [printer](bool on) {
    printer->SetEnable(Log, on);
    GetSettings()->SetValue(LOG_PRINTER_KEY, on);
  };
  Cheat::GetGroup(Cheat::GROUP_NIMBO)
      ->AddCheats({Cheat::Entry::BoolField(isChinese ? "屏显日志开关" : "Enable Screen Log", printer->GetEnable(Log),
                                           switchLog),
                   Cheat::Entry::Button(isChinese ? "屏显日志设置" : "Screen Log Options",
                                        [] { DebugConsoleLogFilterSettings::ShowSettings(Log); }),
                   Cheat::Entry::BoolField(isChinese ? "显示字幕" : "Display Subtitles", printer->GetEnable(Subtitle),
                                           [printer](bool on) { printer->SetEnable(Subtitle, on); })});
}

void DebugConsoleLogFilterSettings::ShowSettings(PrintScreenType screenType) {
  using enum LogFilter;
  static constexpr std::pair<const char*, LogFilter> kSources[] = {
      {"一般信息", Common}, {"友盟", UMeng}, {"经分", Zephra}, {"Qastel", Qastel}, {"经分2", Zephra2}};
  const auto printer = GetInstalled();
  if (!printer) throw rt::NotSupportedException("the installed screen printer has no filter");
  ::Kestrum::Zaziv::Core3D::DebugOptions options;
  for (const auto& [label, source] : kSources) {
    const int32_t bit = int32_t(source);
    auto change = [=](bool value) {
      // Reads the filter at each change, so the switches add up: from 23, Qastel on gives (23 &
      // ~8) | 8 = 31, then UMeng off gives 29. With all off it is 0, which lets everything
      // through.
      const int32_t filter = (printer->GetLogFilter(screenType) & ~bit) | (value ? bit : 0);
      printer->SetLogFilter(screenType, filter);
      GetSettings()->SetValue(NimboScreenPrinter::SAVE_KEY, filter);
    };
    options.push_back(::Kestrum::Zaziv::Core3D::DebugOption::OfValue(
        label, "bool", [=] { return (printer->GetLogFilter(screenType) & bit) != 0; }, change));
  }
  ::Kestrum::Zaziv::Core3D::DebugConsoleHelper::ShowSubOptions(options, true);
}

// The scripts never assign these references themselves; being serialized, they are filled from the
// loaded objects.
RT_CLASS(ContentLabel, RT_BASES(rt::Component), RT_FIELD(_label).Hidden().With(rt::Serialized));
RT_CLASS(LogPrinterScript, RT_BASES(rt::Behaviour), RT_FIELD(_container).Hidden().With(rt::Serialized),
         RT_FIELD(_labelPrefab).Hidden().With(rt::Serialized), RT_FIELD(maxLines));
RT_CLASS(SubtitlePrinterScript, RT_BASES(rt::Behaviour), RT_FIELD(_label).Hidden().With(rt::Serialized));
RT_CLASS(NimboScreenPrinter, RT_BASES(IScreenPrinter));
RT_CLASS(EmptyScrenPrinter, RT_BASES(IScreenPrinter));

}  // namespace ZQV::Impl::Log::Default
