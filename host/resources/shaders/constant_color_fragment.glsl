uniform vec4 constantColor;

varying vec3 eyePlace;

void main() {
    if (isClippedAway(eyePlace)) discard;
    gl_FragColor = constantColor;
}
