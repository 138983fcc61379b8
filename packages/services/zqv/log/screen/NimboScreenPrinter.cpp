#include "services/zqv/log/screen/NimboScreenPrinter.h"

#include "engine/core/Describe.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/screen/internal/Printers.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Log::Default {

using ::ZQV::Cheat;

namespace {

constexpr size_t kQueueLength = 20;
constexpr int32_t kAllButQastel = 23;

rt::Ref<::ZQV::Save::IRegion> GetSettings() { return ::ZQV::Save::GetRegions()->Get(".nimbo", ".nimbo"); }
rt::Ref<NimboScreenPrinter> GetInstalled() { return rt::Cast<NimboScreenPrinter>(::ZQV::Log::GetScreenPrinter()); }

bool Takes(const IPrinter& printer, const PrintScreenOptions& options) {
  return printer.GetEnabled() && printer.GetPrintType() == options.type &&
         (printer.LogFilter < 1 || options.filter < 1 || (printer.LogFilter & options.filter) != 0);
}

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
  if (_queuedContents.size() == kQueueLength) _queuedContents.erase(_queuedContents.begin());
  _queuedContents.push_back(options);
}

void NimboScreenPrinter::PrintQueued(IPrinter& printer) {
  std::vector<PrintScreenOptions> taken;
  for (PrintScreenOptions& options : std::exchange(_queuedContents, {}))
    (Takes(printer, options) ? taken : _queuedContents).push_back(std::move(options));
  printer.BatchPrint(taken);
}

void NimboScreenPrinter::Clear(std::optional<PrintScreenType> pst) {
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
      const int32_t filter = (printer->GetLogFilter(screenType) & ~bit) | (value ? bit : 0);
      printer->SetLogFilter(screenType, filter);
      GetSettings()->SetValue(NimboScreenPrinter::SAVE_KEY, filter);
    };
    options.push_back(::Kestrum::Zaziv::Core3D::DebugOption::OfValue(
        label, "bool", [=] { return (printer->GetLogFilter(screenType) & bit) != 0; }, change));
  }
  ::Kestrum::Zaziv::Core3D::DebugConsoleHelper::ShowSubOptions(options, true);
}

RT_CLASS(NimboScreenPrinter, RT_BASES(IScreenPrinter));
RT_CLASS(EmptyScrenPrinter, RT_BASES(IScreenPrinter));

}  // namespace ZQV::Impl::Log::Default
