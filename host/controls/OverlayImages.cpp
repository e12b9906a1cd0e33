/*
 * Answers the engine's requests by name with pictures drawn on the spot or with the text of a
 * file. A request whose buffer has the size of a QelDrawBuffer is tried as an image first; what
 * isn't served that way goes on to the style file and then to the shader files. An image starts as
 * a cairo surface, from the icon table or from the text inside the name, and Deliver copies it
 * into a malloc block that the caller then owns. Nothing is kept between calls, and a failure is a
 * result other than 0.
 */
#include "host/controls/OverlayImages.h"

#include <cairo.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <memory>
#include <sstream>
#include <string>

#include "host/editor/ShaderFiles.h"
#include "records/QelDrawBuffer.h"

namespace {

// Not a length: a caller that puts this into rowBytes gets the image at twice the size, and
// Deliver then overwrites it with the true row length.
constexpr int32_t kLargeImageWanted = -217;
constexpr double kTurn = 2 * M_PI;

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
using Context = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;

Surface MakeSurface(int width, int height) {
    return {cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy};
}

// ---- Icons. Each draws with one colour around the origin, in a square of 24 units.

void DrawRay(cairo_t* to, double angle, double from, double until) {
    cairo_move_to(to, from * std::cos(angle), from * std::sin(angle));
    cairo_line_to(to, until * std::cos(angle), until * std::sin(angle));
}

void DrawSun(cairo_t* to) {
    cairo_arc(to, 0, 0, 4, 0, kTurn);
    cairo_fill(to);
    // The eight rays, an eighth of a turn apart, gather in one path, so a single stroke after the
    // loop draws them all.
    for (int i = 0; i < 8; ++i)
        DrawRay(to, i * kTurn / 8, 6.5, 9.5);
    cairo_stroke(to);
}

void DrawSpot(cairo_t* to) {
    cairo_move_to(to, -2.5, -9);
    cairo_line_to(to, 2.5, -9);
    cairo_line_to(to, 5, -2);
    cairo_line_to(to, -5, -2);
    cairo_close_path(to);
    cairo_fill_preserve(to);
    cairo_stroke(to);
    // The ends lie further out than the starts, so the three rays fan out: from -4.5 to -7.5,
    // straight down at 0, and from 4.5 to 7.5.
    for (const double x : {-1.0, 0.0, 1.0}) {
        cairo_move_to(to, 4.5 * x, 2);
        cairo_line_to(to, 7.5 * x, 8.5);
    }
    cairo_stroke(to);
}

void DrawBulb(cairo_t* to) {
    // Cairo's y axis points down, so this runs from the lower left over the top to the lower
    // right, 0.74 of a turn. The lines after it draw the neck.
    cairo_arc(to, 0, -2.5, 5.5, 0.38 * kTurn, 1.12 * kTurn);
    cairo_line_to(to, 2, 5);
    cairo_line_to(to, -2, 5);
    cairo_close_path(to);
    cairo_stroke(to);
    cairo_move_to(to, -2, 8);
    cairo_line_to(to, 2, 8);
    cairo_stroke(to);
}

// Sets its own colours, whatever grey the icon has, and leaves the dark one as the source.
// DrawMoveHandle draws its arrows with that.
void DrawDisc(cairo_t* to, double radius) {
    cairo_arc(to, 0, 0, radius, 0, kTurn);
    cairo_set_source_rgb(to, 1, 1, 1);
    cairo_fill_preserve(to);
    cairo_set_source_rgb(to, 0.15, 0.15, 0.15);
    cairo_stroke(to);
}

// Arrows in four directions.
void DrawMoveHandle(cairo_t* to) {
    DrawDisc(to, 10.5);
    for (int i = 0; i < 4; ++i) {
        // The rotations add up, so each pass draws the same arrow along x and the four passes
        // cover the four directions.
        cairo_rotate(to, kTurn / 4);
        cairo_move_to(to, 0, 0);
        cairo_line_to(to, 5, 0);
        cairo_stroke(to);
        cairo_move_to(to, 8, 0);
        cairo_line_to(to, 4.5, -2.5);
        cairo_line_to(to, 4.5, 2.5);
        cairo_fill(to);
    }
}

void DrawKnob(cairo_t* to) { DrawDisc(to, 4.5); }

struct Icon {
    int size;
    double grey; // of its lines
    void (*draw)(cairo_t* to);
};

const std::map<std::string, Icon> kIcons = {
    {"Property3DDirectionalLight.png", {24, 0.1, DrawSun}},
    {"Property3DDirectionalLight_Dk.png", {24, 0.95, DrawSun}},
    {"Property3DSpotLight.png", {24, 0.1, DrawSpot}},
    {"Property3DSpotLight_Dk.png", {24, 0.95, DrawSpot}},
    {"Property3DPointLight.png", {24, 0.1, DrawBulb}},
    {"Property3DPointLight_Dk.png", {24, 0.95, DrawBulb}},
    {"Pin_Selected.png", {24, 0.15, DrawMoveHandle}},
    {"HUDHandleSM.png", {12, 0.15, DrawKnob}},
};

Surface DrawIcon(const Icon& icon, int scale) {
    Surface surface = MakeSurface(icon.size * scale, icon.size * scale);
    const Context to(cairo_create(surface.get()), cairo_destroy);
    // Scaling comes before the shift, so the shift, the line width and the drawing all count in
    // icon units. With size 24 and scale 2 the origin lands on pixel 24 of 48.
    cairo_scale(to.get(), scale, scale);
    cairo_translate(to.get(), icon.size / 2.0, icon.size / 2.0);
    cairo_set_source_rgb(to.get(), icon.grey, icon.grey, icon.grey);
    cairo_set_line_width(to.get(), 1.6);
    cairo_set_line_cap(to.get(), CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(to.get(), CAIRO_LINE_JOIN_ROUND);
    icon.draw(to.get());
    return surface;
}

// ---- Texts: white with a dark rim, to be read on any ground.

Surface DrawText(const std::string& text, int scale) {
    constexpr int kHeight = 48, kMargin = 6;
    // Both contexts below need the same font, or the measured width wouldn't fit the drawn text.
    const auto choose = [scale](cairo_t* to) {
        cairo_select_font_face(to, "sans-serif", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
        cairo_set_font_size(to, 34.0 * scale);
    };
    cairo_text_extents_t extents;
    {
        // The surface can't be made before the width is known, and measuring needs a context, so a
        // surface of one pixel lends one.
        const Surface probe = MakeSurface(1, 1);
        const Context to(cairo_create(probe.get()), cairo_destroy);
        choose(to.get());
        cairo_text_extents(to.get(), text.c_str(), &extents);
    }
    // An advance of 100.2 at scale 1 gives 101 + 12 = 113 pixels.
    const int width = static_cast<int>(std::ceil(extents.x_advance)) + 2 * kMargin * scale;
    Surface surface = MakeSurface(width, kHeight * scale);
    const Context to(cairo_create(surface.get()), cairo_destroy);
    choose(to.get());
    cairo_move_to(to.get(), kMargin * scale, 36.0 * scale);
    cairo_text_path(to.get(), text.c_str());
    cairo_set_line_join(to.get(), CAIRO_LINE_JOIN_ROUND);
    cairo_set_line_width(to.get(), 7.0 * scale);
    cairo_set_source_rgba(to.get(), 0.1, 0.1, 0.1, 0.85);
    // The rim goes first and keeps the path. The white fill then covers the inner half of the
    // line, which leaves a rim 3.5 units wide outside the letters.
    cairo_stroke_preserve(to.get());
    cairo_set_source_rgb(to.get(), 1, 1, 1);
    cairo_fill(to.get());
    return surface;
}

// ---- The form that the engine takes: the lowest row first, colours without their alpha.

bool Deliver(cairo_surface_t* surface, QelDrawBuffer* buffer) {
    // Cairo may hold back drawing until a flush, so the pixels mustn't be read before it.
    cairo_surface_flush(surface);
    const int width = cairo_image_surface_get_width(surface);
    const int height = cairo_image_surface_get_height(surface);
    const int stride = cairo_image_surface_get_stride(surface);
    const uint8_t* rows = cairo_image_surface_get_data(surface);
    auto* pixels = static_cast<uint8_t*>(std::malloc(size_t(width) * height * 4));
    // Cairo gives no data for a surface that it failed to create, so such an error ends here too.
    if (!pixels || !rows) {
        std::free(pixels);
        return false;
    }
    uint8_t* out = pixels;
    for (int y = height - 1; y >= 0; --y)
        for (const uint8_t* in = rows + y * stride; in < rows + y * stride + 4 * width; in += 4) {
            // Cairo stores colours multiplied by alpha. This divides it out again: 64 at alpha 128
            // becomes 64 * 255 / 128 = 127. Clear pixels become 0 instead of dividing by zero.
            const int alpha = in[3];
            for (int channel = 0; channel < 3; ++channel)
                *out++ = static_cast<uint8_t>(alpha ? in[channel] * 255 / alpha : 0);
            *out++ = in[3];
        }
    // From here the block belongs to whoever owns the buffer. Rows are packed without cairo's
    // stride, hence width * 4.
    buffer->pixels = pixels;
    buffer->rowBytes = width * 4;
    buffer->sceneSize = {height, width};
    buffer->tileRect = {0, 0, height, width};
    buffer->bitsPerPixel = 8;
    return true;
}

int16_t ServeControlStyles(void* buffer, uint32_t size) {
    std::ifstream file(QUILLMERE_STYLE_FOLDER "/oncanvascontrols.xml");
    std::stringstream text;
    // The terminator needs a byte as well, so a text of 100 bytes fits only from size 101. An
    // empty file fails too, because inserting no characters sets the stream's fail bit.
    if (!file || !(text << file.rdbuf()) || text.str().size() >= size) return -1;
    std::memcpy(buffer, text.str().c_str(), text.str().size() + 1);
    return 0;
}

} // namespace

// The font library keeps what it has loaded to the end. The address sanitizer asks here what it
// shouldn't call a leak.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

int16_t ServeOverlayImage(const char* name, void* buffer) {
    auto* image = static_cast<QelDrawBuffer*>(buffer);
    const int scale = image->rowBytes == kLargeImageWanted ? 2 : 1;
    const std::string text = name;
    // Stays null for a name that is neither an icon nor a text, which makes the result -1. For a
    // text, what follows the first '=' is drawn: "$$$/a=Size" shows "Size".
    Surface surface(nullptr, cairo_surface_destroy);
    if (const auto icon = kIcons.find(text); icon != kIcons.end())
        surface = DrawIcon(icon->second, scale);
    else if (text.starts_with("$$$") && text.find('=') != text.npos)
        surface = DrawText(text.substr(text.find('=') + 1), scale);
    return surface && Deliver(surface.get(), image) ? 0 : -1;
}

int16_t ServeEditorResource(const char* name, void* buffer, uint32_t size) {
    // A failure here isn't final: an image that only ServeShaderFile knows has the same buffer
    // size and must still reach it.
    if (size == sizeof(QelDrawBuffer) && ServeOverlayImage(name, buffer) == 0) return 0;
    if (name == std::string("oncanvascontrols.xml")) return ServeControlStyles(buffer, size);
    return ServeShaderFile(name, buffer, size);
}
