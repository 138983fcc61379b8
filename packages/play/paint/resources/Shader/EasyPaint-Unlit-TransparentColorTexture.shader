shader "EasyPaint/Unlit/TransparentColorTexture"
include "Paint/TintedStamp.pass"
