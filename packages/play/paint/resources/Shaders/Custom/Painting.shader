shader "Custom/Painting"
include "Paint/TintedStamp.pass"
