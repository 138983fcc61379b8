#pragma once
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Log::Default {

// Where a text on the screen comes from. The values are bits.
enum class LogFilter : int32_t { Common = 1, UMeng = 2, Zephra = 4, Qastel = 8, Zephra2 = 16 };

class IPrinter;

// Shows texts over the game: the latest lines of a log, and subtitles. Both can be switched on in debug builds alone.
// The last twenty texts that could not be shown wait until their printer is on and its filter lets them through.
class NimboScreenPrinter : public rt::Object, public IScreenPrinter {
  RT_OBJECT(NimboScreenPrinter)
  static constexpr const char* SAVE_KEY = "NimboScreenPrinter.LogFilter";
  static constexpr const char* LOG_PRINTER_KEY = "NimboScreenPrinter.LogPrinterEnabled";

  NimboScreenPrinter();
  ~NimboScreenPrinter() override;
  // Restores the stored settings of the installed printer, and adds its switches to the debug panel.
  static void AddCheats();

  void PrintScreen(const PrintScreenOptions& options) override;
  void Clear(std::optional<PrintScreenType> pst) override;
  bool GetEnable(PrintScreenType pst) const;
  void SetEnable(PrintScreenType pst, bool enable);
  // A filter below 1 lets everything through.
  int32_t GetLogFilter(PrintScreenType pst) const;
  void SetLogFilter(PrintScreenType pst, int32_t logFilter);

 private:
  IPrinter* Find(PrintScreenType pst) const;
  void PrintQueued(IPrinter& printer);

  std::vector<rt::Ref<IPrinter>> _printers;
  std::vector<PrintScreenOptions> _queuedContents;
};

class EmptyScrenPrinter : public rt::Object, public IScreenPrinter {
  RT_OBJECT(EmptyScrenPrinter)
  void PrintScreen(const PrintScreenOptions&) override {}
  void Clear(std::optional<PrintScreenType>) override {}
};

// The debug console's page on which a developer chooses the sources that a printer shows.
class DebugConsoleLogFilterSettings {
 public:
  static void ShowSettings(PrintScreenType screenType);
};

}  // namespace ZQV::Impl::Log::Default
