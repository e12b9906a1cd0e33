#include "normals.inc"
#include "shadows.inc"
#include "lights.inc"
#include "surroundings.inc"
#include "frame.inc"
#include "lit_surface.inc"
#include "repairs.inc"

varying vec3 eyePlace;
varying vec3 eyeNormal;
varying vec3 eyeTangent;
varying vec3 eyeBinormal;

void main() {
    if (isClippedAway(eyePlace) || isNotPrinted(gl_TexCoord[0].xy)) discard;
    SurfacePoint surface;
    surface.uv = gl_TexCoord[0].xy;
    surface.place = eyePlace;
    surface.normal = eyeNormal;
    surface.tangent = eyeTangent;
    surface.binormal = eyeBinormal;
    surface.pixel = gl_FragCoord.xy;
    gl_FragColor = timesAlpha(withRepair(litSurface(surface), gl_Color.rgb));
}
