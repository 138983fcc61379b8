/*
 * Queues one clip request at a time and carries it out inside the graph's evaluation.
 * AddClipPlayable only parks a clip at a mixer input, and PrepareFrame connects it when its turn
 * comes, so SetUp has to have made the mixer first.
 */
#include "games-2d/animation/ClipSwitcher.h"

#include "engine/core/Describe.h"

namespace Kestrum::AnimationPreview {

RT_CLASS(ClipSwitcher, RT_BASES(rt::PlayableBehaviour));

void ClipSwitcher::SetUp(const rt::Ref<rt::Playable>& owner, const Graph& graph, int inputCount) {
  _graph = graph;
  scriptPlayable = owner;
  owner->SetInputCount(1);
  _mixer = graph->CreateMixer(inputCount);
  owner->ConnectInput(0, _mixer);
  owner->SetInputWeight(0, 1);
}

int ClipSwitcher::AddClipPlayable(const Clip& clip, const std::string& name) {
  const Graph graph = _graph.Lock();
  if (!clip || !graph) return -1;
  // The index is the mixer input as well, so entries are only appended while the graph lives. A
  // fourth clip in a mixer of three widens it to four.
  const int index = int(_playables.size());
  const auto playable = graph->Add(rt::New<rt::AnimationClipPlayable>(clip));
  playable->speed = 0;
  if (_mixer->GetInputCount() <= index) _mixer->SetInputCount(index + 1);
  _mixer->SetInputWeight(index, 0);
  _playables.push_back(playable);
  _clipIndexDic[name] = index;
  _clipDic[name] = clip;
  return index;
}

void ClipSwitcher::PrepareFrame(const rt::Ref<rt::Playable>&, const rt::FrameData&) {
  if (_curClipIndex < 0) return;
  // Asking for the clip that already plays gives last == next, which skips the shutdown and just
  // rewinds it.
  const int next = std::exchange(_curClipIndex, -1), last = std::exchange(_lastClipIndex, next);
  if (last >= 0 && last != next) {
    _playables[last]->time = _playables[last]->speed = 0;
    _mixer->SetInputWeight(last, 0);
    Disconnect(last);
  }
  _playables[next]->time = 0;
  _mixer->ConnectInput(next, _playables[next]);
  _playables[next]->speed = 1;
  _mixer->SetInputWeight(next, 1);
}

void ClipSwitcher::OnPlayableDestroy(const rt::Ref<rt::Playable>&) {
  _mixer = nullptr;
  _playables.clear();
  _curClipIndex = _lastClipIndex = -1;
}

}  // namespace Kestrum::AnimationPreview
