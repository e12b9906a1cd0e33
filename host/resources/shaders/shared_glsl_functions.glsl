#include "glsl_dialect.inc"
#include "material.inc"
