#include "engine/ui/events/Handlers.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"

RT_CLASS(rt::IPointerEnterHandler, RT_METHOD(OnPointerEnter));
RT_CLASS(rt::IPointerExitHandler, RT_METHOD(OnPointerExit));
RT_CLASS(rt::IPointerDownHandler, RT_METHOD(OnPointerDown));
RT_CLASS(rt::IPointerUpHandler, RT_METHOD(OnPointerUp));
RT_CLASS(rt::IPointerClickHandler, RT_METHOD(OnPointerClick));
RT_CLASS(rt::IInitializePotentialDragHandler, RT_METHOD(OnInitializePotentialDrag));
RT_CLASS(rt::IBeginDragHandler, RT_METHOD(OnBeginDrag));
RT_CLASS(rt::IDragHandler, RT_METHOD(OnDrag));
RT_CLASS(rt::IEndDragHandler, RT_METHOD(OnEndDrag));
RT_CLASS(rt::IDropHandler, RT_METHOD(OnDrop));
RT_CLASS(rt::IScrollHandler, RT_METHOD(OnScroll));
RT_CLASS(rt::IUpdateSelectedHandler, RT_METHOD(OnUpdateSelected));
RT_CLASS(rt::ISelectHandler, RT_METHOD(OnSelect));
RT_CLASS(rt::IDeselectHandler, RT_METHOD(OnDeselect));
RT_CLASS(rt::IMoveHandler, RT_METHOD(OnMove));
RT_CLASS(rt::ISubmitHandler, RT_METHOD(OnSubmit));
RT_CLASS(rt::ICancelHandler, RT_METHOD(OnCancel));
RT_CLASS(rt::ICanvasRaycastFilter, RT_METHOD(IsRaycastLocationValid));
