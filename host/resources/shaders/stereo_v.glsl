// The whole picture. The corners come without texture coordinates.
void main() {
    gl_Position = vec4(gl_Vertex.xy, 0.0, 1.0);
    gl_TexCoord[0] = vec4(0.5 * gl_Vertex.xy + 0.5, 0.0, 1.0);
}
