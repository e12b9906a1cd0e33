// Hands a surface to the fragment shader, in eye space.
uniform mat4 modelViewProj;
uniform mat4 modelView;
uniform mat4 modelViewIT;

varying vec3 eyePlace;
varying vec3 eyeNormal;
varying vec3 eyeTangent;
varying vec3 eyeBinormal;

void main() {
    gl_Position = modelViewProj * gl_Vertex;
    gl_TexCoord[0] = gl_MultiTexCoord0;
    gl_FrontColor = gl_Color;
    gl_BackColor = gl_Color;

    eyePlace = (modelView * gl_Vertex).xyz;
    eyeNormal = (modelViewIT * vec4(gl_Normal, 0.0)).xyz;
    eyeTangent = (modelView * vec4(gl_MultiTexCoord2.xyz, 0.0)).xyz;
    eyeBinormal = (modelView * vec4(gl_MultiTexCoord3.xyz, 0.0)).xyz;
}
