shader "Kestrum/Glowparlor/TextureBrush"
include "Paint/PictureStamp.pass"
