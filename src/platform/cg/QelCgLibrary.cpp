#include "platform/cg/QelCgLibrary.h"

const char* const kQelCgLibrary = R"(
    #define QEL_FOR_EACH_SIZE(T, B) \
        T qel_trunc(T a) { return sign(a) * floor(abs(a)); } \
        T qel_fmod(T a, T b) { return a % b; } \
        T qel_modf(T a, out T whole) { whole = qel_trunc(a); return a - whole; } \
        T qel_ldexp(T a, T exponent) { return a * exp2(exponent); } \
        T qel_frexp(T a, out T exponent) { \
            exponent = a == 0 ? 0 : floor(log2(abs(a))) + 1; \
            return a * exp2(-exponent); \
        } \
        T qel_sinh(T a) { return (exp(a) - exp(-a)) / 2; } \
        T qel_cosh(T a) { return (exp(a) + exp(-a)) / 2; } \
        T qel_tanh(T a) { return 1 - 2 / (exp(2 * a) + 1); } \
        B qel_isnan(T a) { return a != a; } \
        B qel_isinf(T a) { return abs(a) > 3.4e38; } \
        B qel_isfinite(T a) { return abs(a) <= 3.4e38; }
    QEL_FOR_EACH_SIZE(float, bool)
    QEL_FOR_EACH_SIZE(float2, bool2)
    QEL_FOR_EACH_SIZE(float3, bool3)
    QEL_FOR_EACH_SIZE(float4, bool4)

    float4 qel_lit(float diffuse, float specular, float exponent) {
        bool shines = diffuse > 0 && specular > 0;
        return float4(1, max(diffuse, 0), shines ? pow(specular, exponent) : 0, 1);
    }
    float4 tex2Dproj(sampler2D image, float3 place) { return tex2D(image, place.xy / place.z); }

    float2x2 qel_inverse(float2x2 m) {
        return float2x2(m[1][1], -m[0][1], -m[1][0], m[0][0]) / determinant(m);
    }
    float3x3 qel_inverse(float3x3 m) {
        float3x3 columns = float3x3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1]));
        return transpose(columns) / dot(m[0], columns[0]);
    }
    // By the 2 x 2 determinants of the upper and of the lower two rows.
    float4x4 qel_inverse(float4x4 m) {
        float4 a = m[0], b = m[1], c = m[2], d = m[3];
        float3 s = a.xyz * b.w - b.xyz * a.w, t = cross(a.xyz, b.xyz);
        float3 u = c.xyz * d.w - d.xyz * c.w, v = cross(c.xyz, d.xyz);
        float4x4 columns = float4x4(
            float4(cross(b.xyz, u) + b.w * v, -dot(b.xyz, v)),
            float4(cross(u, a.xyz) - a.w * v, dot(a.xyz, v)),
            float4(cross(d.xyz, s) + d.w * t, -dot(d.xyz, t)),
            float4(cross(s, c.xyz) - c.w * t, dot(c.xyz, t)));
        return transpose(columns) / (dot(s, v) + dot(t, u));
    }

    #define QEL_FOR_EACH_INT(T) \
        T qel_bitfieldExtract(T a, int first, int count) { \
            return count == 0 ? 0 : a << (32 - first - count) >> (32 - count); \
        } \
        T qel_bitfieldInsert(T a, T b, int first, int count) { \
            T mask = (count == 32 ? ~0 : (1 << count) - 1) << first; \
            return (a & ~mask) | (b << first & mask); \
        }
    QEL_FOR_EACH_INT(int)
    QEL_FOR_EACH_INT(uint)

    float qel_pack_2half(float2 a) { return asfloat(f32tof16(a.x) | f32tof16(a.y) << 16); }
    float2 qel_unpack_2half(float a) {
        return float2(f16tof32(asuint(a) & 0xffff), f16tof32(asuint(a) >> 16));
    }

    // What comes of "m._m00_m11 = value".
    float2 qel_write(out float a, out float b, float2 value) {
        a = value.x; b = value.y; return value;
    }
    float3 qel_write(out float a, out float b, out float c, float3 value) {
        a = value.x; b = value.y; c = value.z; return value;
    }
    float4 qel_write(out float a, out float b, out float c, out float d, float4 value) {
        a = value.x; b = value.y; c = value.z; d = value.w; return value;
    }
)";
