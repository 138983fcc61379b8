/*
 * Carries out the printers for log lines and for subtitles and the scripts that they load. A
 * printer checks that it is on and passes the text to its script, which holds the labels and times
 * its own changes frame by frame. The log's script is loaded on switching on, the subtitle's with
 * the first text, so a printer has to be enabled before BatchPrint shows anything.
 */
#include "services/zqv/log/screen/internal/Printers.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Layout.h"
#include "foundation/core3d/CoreObject.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Log::Default {

template <class Script>
static rt::Ref<Script> Instantiate(const char* path) {
  const auto parent = ::Kestrum::Zaziv::Core3D::CoreObject::GetGO()->GetTransform();
  return rt::Copy(rt::Resources::Load<rt::SceneObject>(path), parent)->GetComponent<Script>();
}

void IPrinter::SetEnabled(bool value) {
  if (!::ZQV::Sys::GetInfo()->IsDebugBuild() || value == _enabled) return;
  _enabled = value;
  OnSwitched();
}

// Labels go from the back, where the oldest stand, so lowering maxLines keeps the newest lines.
void LogPrinterScript::KeepLabelCount(size_t count) {
  for (; _labels.size() > count; _labels.pop_back()) rt::Destroy(_labels.back()->GetSceneObject());
}

rt::Ref<ContentLabel> LogPrinterScript::CreateLabel() {
  const auto line = rt::Copy(_labelPrefab, _container);
  line->SetActive(true);
  return line->GetComponentInChildren<ContentLabel>();
}

void LogPrinterScript::Append(const std::string& content) {
  const size_t lines = std::max(maxLines, 1);
  KeepLabelCount(lines);
  // Until the stack is full a fresh label is added; with maxLines at 12 the thirteenth text reuses
  // the oldest label.
  if (_labels.size() < lines) _labels.push_back(CreateLabel());
  std::rotate(_labels.begin(), _labels.end() - 1, _labels.end());
  _labels.front()->GetTransform()->SetAsFirstSibling();
  _labels.front()->SetText(content);
  _dirty = 2;
}

void LogPrinterScript::BatchAppend(const std::vector<std::string>& contents) {
  for (size_t i = 0; i < std::min<size_t>(contents.size(), std::max(maxLines, 1)); ++i) Append(contents[i]);
}

void LogPrinterScript::OnFrame() {
  // Rebuilding waits until the second frame after the last Append.
  if (_dirty > 0 && --_dirty == 0) rt::Layout::MarkForRebuild(*_container);
}

void SubtitlePrinterScript::ShowText(const std::string& text, float timer) {
  _label->SetText(text);
  // A time of 7 stays 7, while 0 or -1 gives way to hideTimer.
  _timer = timer > 0 ? timer : hideTimer;
  GetSceneObject()->SetActive(true);
}

void SubtitlePrinterScript::OnFrame() {
  // At 3 seconds and half a second a frame, the object is hidden in the sixth frame.
  if (_timer > 0 && (_timer -= rt::Time::GetUnscaledDeltaTime()) <= 0) GetSceneObject()->SetActive(false);
}

void LogPrinter::OnSwitched() {
  if (!_script && _enabled) _script = Instantiate<LogPrinterScript>("NimboPrintScreen/LogPrinter");
  if (_script) _script->SetVisible(_enabled);
}

void LogPrinter::BatchPrint(const std::vector<PrintScreenOptions>& contents) {
  if (!_script || !_enabled) return;
  std::vector<std::string> texts;
  for (const PrintScreenOptions& options : contents) texts.push_back(options.content);
  _script->maxLines = MaxLines;
  _script->BatchAppend(texts);
}

void LogPrinter::Clear() {
  if (_script) _script->Clear();
}

void SubtitlePrinter::OnSwitched() {
  if (!_enabled) Clear();
}

void SubtitlePrinter::BatchPrint(const std::vector<PrintScreenOptions>& contents) {
  if (!_enabled || contents.empty()) return;
  if (!_script) _script = Instantiate<SubtitlePrinterScript>("NimboPrintScreen/SubtitlePrinter");
  _script->ShowText(contents.back().content, contents.back().timeout);
}

void SubtitlePrinter::Clear() {
  // Hiding goes through the timer rather than at once, so the script alone switches its object
  // off.
  if (_script) _script->HideSoon();
}

RT_CLASS(ContentLabel, RT_BASES(rt::Component), RT_FIELD(_label).Hidden().With(rt::Serialized));
RT_CLASS(LogPrinterScript, RT_BASES(rt::Behaviour), RT_FIELD(_container).Hidden().With(rt::Serialized),
         RT_FIELD(_labelPrefab).Hidden().With(rt::Serialized), RT_FIELD(maxLines));
RT_CLASS(SubtitlePrinterScript, RT_BASES(rt::Behaviour), RT_FIELD(_label).Hidden().With(rt::Serialized));

}  // namespace ZQV::Impl::Log::Default
