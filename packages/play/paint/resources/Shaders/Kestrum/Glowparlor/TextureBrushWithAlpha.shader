shader "Kestrum/Glowparlor/TextureBrushWithAlpha"
include "Paint/PictureStamp.pass"
