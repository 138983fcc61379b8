shader "Hidden/Corvane/Depth Only"

pass "Depth Only"
colors 0
vertex:
void main() { gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
void main() {}
