/*
 * Draws a picture of 16 tones of pen hatching, in a grid of four by four squares. One sheet is
 * darkened stroke by stroke from the lightest tone to the darkest, and copied into its square each
 * time a tone is reached. The sheet keeps a running sum of its light, which tells when to stop.
 * Coordinates wrap at its edges, so each square continues into itself.
 */
#include "host/images/SketchPen.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>
#include <random>
#include <vector>

#include "records/QelDrawBuffer.h"

namespace {

constexpr int kCell = 128, kCellsOnSide = 4, kTones = 16, kSize = kCell * kCellsOnSide;

// A square of paper whose edges wrap around.
class Sheet {
public:
    float MeanLight() const { return fSum / (kCell * kCell); }
    float LightAt(int x, int y) const { return fLight[Index(x, y)]; }

    // Starts at x, y and runs along x, or along y when `across` is set. `bend` is how far its
    // middle strays sideways.
    struct Stroke {
        float x, y, length, bend;
        bool across;
    };

    // How light the paper is about where the stroke would go.
    float LightAround(const Stroke& stroke) const {
        // Samples every fourth pixel along the stroke and nine beside each, weighted 5 in the
        // middle down to 1 at the rim. The weights aren't divided out: blank paper gives 25 / 9,
        // about 2.78. The result is good only for comparing strokes.
        constexpr int kAside = 4, kStep = 4;
        float sum = 0;
        int count = 0;
        for (int i = 0; i < int(stroke.length); i += kStep)
            for (int j = -kAside; j <= kAside; ++j, ++count)
                sum += float(kAside + 1 - std::abs(j)) *
                       fLight[Place(stroke, i, int(BendAt(stroke, i)) + j)];
        return sum / float(count);
    }

    void Draw(const Stroke& stroke) {
        constexpr float kHalfWidth = 0.75f, kInk = 0.8f;
        for (int i = 0; i < int(stroke.length); ++i) {
            const float fromEnd = std::min(float(i), stroke.length - float(i));
            // The pen presses with a quarter of its force at the ends and fully from 10.5 pixels
            // inwards, as 0.25 + 10.5 / 14 = 1.
            const float pressure = std::min(1.0f, 0.25f + fromEnd / 14);
            const float bend = BendAt(stroke, i);
            for (int j = int(bend) - 2; j <= int(bend) + 3; ++j) {
                // At full pressure this is 1.25 on the middle line, clamped to full ink, and 0.25
                // one pixel beside it, which gives a soft edge.
                const float rim = kHalfWidth * pressure + 0.5f - std::fabs(float(j) - bend);
                float& light = fLight[Place(stroke, i, j)];
                // Takes a share of the light that is left, at most 0.8 of it, so crossing strokes
                // get darker but never go below 0.
                const float darker = light * kInk * pressure * std::clamp(rim, 0.0f, 1.0f);
                light -= darker;
                // Has to follow every change of a pixel, because Darken's loop ends by this sum.
                fSum -= darker;
            }
        }
    }

private:
    static size_t Index(int x, int y) {
        // The remainder of a negative number is negative in C++, so eight sheets are added first.
        // That serves coordinates down to -1024.
        return size_t((y + 8 * kCell) % kCell * kCell + (x + 8 * kCell) % kCell);
    }
    static size_t Place(const Stroke& stroke, int along, int aside) {
        const int x = int(stroke.x) + (stroke.across ? aside : along);
        return Index(x, int(stroke.y) + (stroke.across ? along : aside));
    }
    static float BendAt(const Stroke& stroke, int along) {
        const float part = float(along) / stroke.length;
        // A parabola: 0 at both ends and the whole bend in the middle, where 4 * 0.5 * 0.5 = 1.
        return stroke.bend * 4 * part * (1 - part);
    }

    std::vector<float> fLight = std::vector<float>(kCell * kCell, 1.0f);
    float fSum = kCell * kCell;
};

// Darkens the sheet stroke by stroke. Each goes where the paper is lightest among some places, so
// that the tone is even. Dark tones have strokes in two directions.
void Darken(Sheet* sheet, float light, std::minstd_rand* random) {
    constexpr int kPlaces = 40;
    constexpr float kCrossedBelow = 0.55f;
    // Scales the generator's numbers by hand. The standard fixes what minstd_rand gives, but not
    // what its distributions make of it.
    const auto between = [random](float low, float high) {
        return low + (high - low) * float((*random)() - random->min()) /
                         float(random->max() - random->min());
    };
    while (sheet->MeanLight() > light) {
        Sheet::Stroke best = {};
        float lightest = -1;
        for (int i = 0; i < kPlaces; ++i) {
            // The length stays below 0.95 of the sheet, so a stroke doesn't wrap around onto
            // itself. Once the mean is below 0.55, about 70 percent of the candidates run across;
            // before that, none do.
            const Sheet::Stroke stroke = {
                between(0, kCell), between(0, kCell), between(0.4f * kCell, 0.95f * kCell),
                between(-2, 2), sheet->MeanLight() < kCrossedBelow && between(0, 1) > 0.3f};
            const float around = sheet->LightAround(stroke);
            if (around <= lightest) continue;
            lightest = around;
            best = stroke;
        }
        sheet->Draw(best);
    }
}

} // namespace

void DrawSketchPen(QelDrawBuffer* image) {
    *image = {};
    image->pixels = static_cast<uint8_t*>(std::malloc(kSize * kSize * 4));
    if (!image->pixels) throw std::bad_alloc();
    image->rowBytes = kSize * 4;
    image->sceneSize = {kSize, kSize};
    image->tileRect = {0, 0, kSize, kSize};
    image->bitsPerPixel = 8;

    // The strokes of a lighter tone are there in all darker ones too, so that tones blend.
    constexpr float kDarkest = 0.2f;
    Sheet sheet;
    // A fixed seed, so the picture is the same each time.
    std::minstd_rand random(7);
    for (int tone = kTones - 1; tone >= 0; --tone) {
        // Tone 15 asks for a light of 1, which blank paper has already, so it gets no strokes.
        // Tone 0 goes down to 0.2.
        Darken(&sheet, kDarkest + (1 - kDarkest) * float(tone) / (kTones - 1), &random);
        const int left = tone % kCellsOnSide * kCell;
        // Tone 15 lands at the right end of the top row, tone 12 at its left end, and tone 0 at
        // the left end of the bottom row.
        const int top = (kTones - 1 - tone) / kCellsOnSide * kCell;
        for (int y = 0; y < kCell; ++y)
            for (int x = 0; x < kCell; ++x) {
                // The bottom row comes first.
                uint8_t* pixel = image->pixels + ((kSize - 1 - top - y) * kSize + left + x) * 4;
                std::fill_n(pixel, 3, uint8_t(255 * sheet.LightAt(x, y)));
                pixel[3] = 255;
            }
    }
}
