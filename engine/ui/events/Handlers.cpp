#include "engine/ui/events/Handlers.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"

namespace rt {

RT_CLASS(IPointerEnterHandler, RT_METHOD(OnPointerEnter));
RT_CLASS(IPointerExitHandler, RT_METHOD(OnPointerExit));
RT_CLASS(IPointerDownHandler, RT_METHOD(OnPointerDown));
RT_CLASS(IPointerUpHandler, RT_METHOD(OnPointerUp));
RT_CLASS(IPointerClickHandler, RT_METHOD(OnPointerClick));
RT_CLASS(IInitializePotentialDragHandler, RT_METHOD(OnInitializePotentialDrag));
RT_CLASS(IBeginDragHandler, RT_METHOD(OnBeginDrag));
RT_CLASS(IDragHandler, RT_METHOD(OnDrag));
RT_CLASS(IEndDragHandler, RT_METHOD(OnEndDrag));
RT_CLASS(IDropHandler, RT_METHOD(OnDrop));
RT_CLASS(IScrollHandler, RT_METHOD(OnScroll));
RT_CLASS(IUpdateSelectedHandler, RT_METHOD(OnUpdateSelected));
RT_CLASS(ISelectHandler, RT_METHOD(OnSelect));
RT_CLASS(IDeselectHandler, RT_METHOD(OnDeselect));
RT_CLASS(IMoveHandler, RT_METHOD(OnMove));
RT_CLASS(ISubmitHandler, RT_METHOD(OnSubmit));
RT_CLASS(ICancelHandler, RT_METHOD(OnCancel));
RT_CLASS(ICanvasRaycastFilter, RT_METHOD(IsRaycastLocationValid));

}  // namespace rt
