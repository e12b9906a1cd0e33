uniform sampler2D tex0; // the left view
uniform sampler2D tex1; // the right one
uniform vec4 offset;    // from 0 to 1, the same in all components

void main() {
    gl_FragColor = mix(texture2D(tex0, gl_TexCoord[0].xy), texture2D(tex1, gl_TexCoord[0].xy), offset);
}
