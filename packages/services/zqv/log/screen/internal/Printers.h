#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/Text.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Log::Default {

// Shows one kind of text.
class IPrinter : public rt::Object {
  RT_LOCAL_OBJECT(IPrinter)
  int32_t LogFilter = 0;
  bool GetEnabled() const { return _enabled; }
  // Does nothing outside debug builds.
  void SetEnabled(bool value);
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
  bool GetVisible() const { return GetSceneObject()->GetActiveSelf(); }
  void SetVisible(bool value) { GetSceneObject()->SetActive(value); }
  void Append(const std::string& content);
  // Of more texts than there are lines, the first ones are shown.
  void BatchAppend(const std::vector<std::string>& contents);
  void Clear() { KeepLabelCount(0); }

 protected:
  void OnFrame() override;

 private:
  void KeepLabelCount(size_t count);
  rt::Ref<ContentLabel> CreateLabel();

  rt::Ref<rt::RectTransform> _container;
  rt::Ref<rt::SceneObject> _labelPrefab;
  std::vector<rt::Ref<ContentLabel>> _labels;  // the top one first
  int32_t _dirty = 0;                          // frames until the lines are arranged
};

class SubtitlePrinterScript : public rt::Behaviour {
  RT_OBJECT(SubtitlePrinterScript)
  // Seconds for a text that names no time.
  static inline float hideTimer = 3;
  void ShowText(const std::string& text, float timer);
  void HideSoon() { _timer = 0.0001f; }

 protected:
  void OnFrame() override;

 private:
  rt::Ref<rt::Text> _label;
  float _timer = 0;
};

class LogPrinter : public IPrinter {
  RT_LOCAL_OBJECT(LogPrinter, IPrinter)
  static inline int32_t MaxLines = 12;
  PrintScreenType GetPrintType() const override { return PrintScreenType::Log; }
  void BatchPrint(const std::vector<PrintScreenOptions>& contents) override;
  void Clear() override;

 private:
  void OnSwitched() override;
  rt::Ref<LogPrinterScript> _script;
};

class SubtitlePrinter : public IPrinter {
  RT_LOCAL_OBJECT(SubtitlePrinter, IPrinter)
  PrintScreenType GetPrintType() const override { return PrintScreenType::Subtitle; }
  // Shows the last of them.
  void BatchPrint(const std::vector<PrintScreenOptions>& contents) override;
  void Clear() override;

 private:
  void OnSwitched() override;
  rt::Ref<SubtitlePrinterScript> _script;
};

}  // namespace ZQV::Impl::Log::Default
