#include "overlay/styles/QelControlStyles.h"

#include <tinyxml.h>

#include <cstdio>
#include <string>

#include "base/QelAssert.h"
#include "base/QelXMLValues.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lights/QelLights.h"

namespace {

// Calls `value` with the name and the place of every value in the file.

template <typename Value>
void Visit(QelSpotLightColorTable& s, const Value& value) {
    value("center_line_color", s.centerLine);
    value("faloff_cone_side_line_color", s.falloffSide);
    value("faloff_control_point_color", s.falloffPoint);
    value("hotspot_cone_side_line_color", s.hotspotSide);
    value("hotspot_control_point_color", s.hotspotPoint);
    value("attenuation_inner_coil_color", s.innerCoil);
    value("attenuation_outer_coil_color", s.outerCoil);
    value("no_attenuation_outer_coil_color", s.noAttenuationCoil);
    value("light_source_coil_color", s.sourceCoil);
    value("faloff_cone_side_line_color_selected", s.falloffSideSelected);
    value("hotspot_cone_side_line_color_selected", s.hotspotSideSelected);
    value("attenuation_coil_color_selected", s.coilSelected);
    value("control_point_color_selected", s.pointSelected);
    value("cone_plane_intersection_color", s.outline);
    value("cone_plane_hotspot_intersection_color", s.hotspotOutline);
    value("intersection_ellipse_center_point_color", s.outlineCenter);
    value("intersection_ellipse_long_axis_control_color", s.longAxis);
    value("intersection_ellipse_short_axis_control_color", s.shortAxis);
    value("intersection_ellipse_skirt_color", s.skirt);
    value("unselected_cone_pixel_size", s.unselectedConeSize);
}

template <typename Value>
void Visit(QelAxisWidgetColorTable& s, const Value& value) {
    value("selection_color", s.selected);
    value("x_rotate_coil_color", s.coils[0]);
    value("y_rotate_coil_color", s.coils[1]);
    value("z_rotate_coil_color", s.coils[2]);
    value("x_rotate_sector_color", s.sectors[0]);
    value("y_rotate_sector_color", s.sectors[1]);
    value("z_rotate_sector_color", s.sectors[2]);
    value("pixel_size_on_screen", s.size);
    value("highlight_mesh_scaling", s.highlightScaling);
}

template <typename Value>
void Visit(QelPointLightColorTable& s, const Value& value) {
    value("selection_color", s.selected);
    value("small_light_sphere_color", s.sphere);
    value("small_light_sphere_pixel_radius", s.sphereRadius);
    value("xy_inner_coil_color", s.coils[0]);
    value("yz_inner_coil_color", s.coils[1]);
    value("xz_inner_coil_color", s.coils[2]);
    value("control_point_color_selected", s.pointSelected);
    value("duz_outer_intersection_color", s.outerCircle);
    value("duz_inner_intersection_color", s.innerCircle);
    value("duz_center_point_color", s.center);
    value("duz_outer_control_point_color", s.outerPoint);
    value("duz_inner_control_point_color", s.innerPoint);
}

template <typename Value>
void Visit(GroundPlaneWidgetColorScheme& s, const Value& value) {
    value("x_color", s.axes[0]);
    value("y_color", s.axes[1]);
    value("z_color", s.axes[2]);
    value("line_width", s.lineWidth);
    value("axis_width", s.axisWidth);
    value("color_factor", s.colorFactor);
    value("grid_spacing_factor", s.gridSpacingFactor);
    value("far_opacity", s.farOpacity);
    value("hidden_lines_color_factor", s.hiddenLinesFactor);
    value("build_volume_color_opacity", s.buildVolume);
}

template <typename Value>
void Visit(MeshCageWidgetColorScheme& s, const Value& value) {
    value("edge_buffer_zone_color", s.band);
    value("edge_buffer_zone_color_highlighted", s.bandHighlighted);
    value("edge_color", s.edge);
    value("edge_color_highlighted", s.edgeHighlighted);
    value("filled_color_opacity", s.face);
    value("filled_color_opacity_highlighted", s.faceHighlighted);
    value("drevane_quad_color_opacity", s.tile);
    value("drevane_quad_color_opacity_highlighted", s.tileHighlighted);
    value("drevane_quad_outline_color_opacity", s.cornerTile);
    value("drevane_quad_outline_color_opacity_highlighted", s.cornerTileHighlighted);
    value("drevane_inactive_mesh_bbox_color_opacity", s.inactive);
}

template <typename Value>
void Visit(InfiniteLightWidgetColorScheme& s, const Value& value) {
    value("line_color", s.line);
    value("unselected_icon_color", s.icon);
    value("unselected_icon_hovered_color", s.iconHovered);
    value("outline_color", s.outline);
    value("unselected_icon_pixel_size", s.iconSize);
    value("unselected_icon_percentage_size", s.iconPercentage);
    value("unselected_icon_hover_outline_thickness", s.outlineThickness);
    value("use_contrast_color_for_outline", s.contrastOutline);
    value("use_outline_for_hover", s.outlineForHover);
    value("use_light_color_for_icon_color", s.iconInLightColor);
    value("use_percentage_for_icon_size", s.percentageForIconSize);
}

template <typename Value>
void Visit(ImageBasedLightWidgetColorScheme& s, const Value& value) {
    value("background_opacity", s.backgroundOpacity);
}

template <typename Value>
void Visit(MaterialOverlayColorScheme& s, const Value& value) {
    value("selected_material_color", s.selected);
    value("unselected_material_color", s.unselected);
    value("hovered_material_color", s.hovered);
}

template <typename Value>
void Visit(MeshRepairTypeColorScheme& s, const Value& value) {
    value("Original", s.original);
    value("Implicit", s.implicit);
    value("GeometryRepair", s.geometryRepair);
    value("HoleFill", s.holeFill);
    value("ThinShell", s.thinShell);
    value("MinWallThickness", s.minWallThickness);
}

template <typename Value>
void VisitPair(const std::string& name, QelColorPair& colors, const Value& value) {
    value(name.c_str(), colors.usual);
    value((name + "_highlight").c_str(), colors.hovered);
}

template <typename Value>
void Visit(LightIntensityRingStyleSheet& s, const Value& value) {
    value("intensity_ring_widget_base_size", s.size);
    value("rotator_triangle_handle_pixel_size", s.rotatorSize);
    value("zero_tick_stick_out_pixel_size", s.zeroTickLength);
    value("intensity_ring_outer_diameter", s.outerDiameter);
    value("intensity_ring_inner_diameter", s.innerDiameter);
    value("intensity_ring_DUZ_opacity", s.outlineModeOpacity);
    VisitPair("intensity_ring_edge_color", s.edge, value);
    VisitPair("intensity_ring_background_color", s.background, value);
    VisitPair("intensity_ring_meter_positive_color", s.positive, value);
    VisitPair("intensity_ring_meter_negative_color", s.negative, value);
}

template <typename Value>
void VisitRing(const std::string& name, DrevaneControlStyleSheet::Ring& ring, const Value& value) {
    VisitPair(name + "_full_ring_color", ring.full, value);
    VisitPair(name + "_degree_ring_color", ring.degrees, value);
    VisitPair(name + "_ring_outline_color", ring.outline, value);
    VisitPair(name + "_rotator_triangle_outline_color", ring.rotatorOutline, value);
    value((name + "_ring_center_point").c_str(), ring.center);
    value((name + "_ring_outer_diameter").c_str(), ring.outerDiameter);
    value((name + "_ring_inner_diameter").c_str(), ring.innerDiameter);
}

template <typename Value>
void VisitPlace(const std::string& name, DrevaneControlStyleSheet::Icon& icon, const Value& value) {
    value((name + "_icon_position").c_str(), icon.position);
    value((name + "_icon_size").c_str(), icon.size);
}

template <typename Value>
void VisitIcon(const std::string& name, DrevaneControlStyleSheet::Icon& icon, const Value& value) {
    VisitPair(name + "_icon_fill_color", icon.fill, value);
    VisitPair(name + "_icon_outline_color", icon.outline, value);
    VisitPair(name + "_icon_base_fill_color", icon.base, value);
}

template <typename Value>
void Visit(DrevaneControlStyleSheet& s, const Value& value) {
    value("widget_area_size_pixels", s.size);
    value("background_wash_color", s.wash);
    VisitPair("bend_fill_color", s.bend.fill, value);
    VisitPair("bend_outline_color", s.bend.outline, value);
    VisitPair("taper_fill_color", s.taper.fill, value);
    VisitPair("taper_wireframe_color", s.taper.outline, value);
    VisitPair("extrude_arrow_color", s.extrudeArrow, value);
    VisitPair("extrude_arrow_color_outline", s.extrudeOutline, value);
    VisitPair("extrude_background_color", s.extrudeBackground, value);
    VisitIcon("bevel", s.bevel, value);
    VisitIcon("inflate", s.inflate, value);
    VisitRing("twist", s.twist, value);
    VisitRing("bevel", s.bevelRing, value);
    VisitRing("inflate", s.inflateRing, value);
    VisitPlace("bend", s.bend, value);
    VisitPlace("shear", s.shear, value);
    VisitPlace("taper", s.taper, value);
    VisitPlace("bevel_width", s.bevel, value);
    VisitPlace("inflate_strength", s.inflate, value);
    value("extrude_arrow_pixel_size", s.extrudeArrowSize);
    value("taper_inner_quad_scaledown_factor", s.taperInnerScale);
    value("rotator_triangle_handle_pixel_size", s.rotatorSize);
    value("zero_tick_stick_out_pixel_size", s.zeroTickLength);
    value("horizontal_arrow_stroke_pixel_offset", s.arrowStrokeOffset);
    value("fade_inactive_control_opacity", s.inactiveOpacity);
    value("fade_wash_opacity", s.fadeWash);
}

template <typename Scheme>
void VisitSchemes(QelControlStyles& s, const Scheme& scheme) {
    scheme("spotlight", s.spotLight);
    scheme("object_axis_widget", s.axisWidget);
    scheme("point_light", s.pointLight);
    scheme("ground_plane", s.groundPlane);
    scheme("mesh_cage", s.meshCage);
    scheme("infinite_light", s.infiniteLight);
    scheme("image_based_light", s.imageBasedLight);
    scheme("material_overlay", s.materialOverlay);
    scheme("light_intensity_ring", s.intensityRing);
    scheme("drevane_control", s.drevane);
    scheme("mesh_repair", s.meshRepair);
}

// ---- Reading

struct ValueReader {
    const TiXmlElement* element;

    void operator()(const char* name, float4& color) const {
        QelVector4 read;
        if (QelXMLElementReadColor(&read, name, element))
            color = float4(read.x, read.y, read.z, read.w);
    }
    void operator()(const char* name, float& number) const {
        QelXMLReadFloat(element, name, &number);
    }
    void operator()(const char* name, bool& flag) const { QelXMLReadFlag(element, name, &flag); }
    void operator()(const char* name, QelVector3& point) const {
        QelXMLReadPoint(element, name, &point);
    }
};

float Attribute(const TiXmlElement& element, const char* name, float fallback) {
    float value = fallback;
    QelXMLQueryFloatAttribute(&element, name, &value);
    return value;
}

QelLight ReadLight(const TiXmlElement& element, int number) {
    const auto degrees = [&element](const char* axis) { return Attribute(element, axis, 0); };
    const auto channel = [&element](const char* name) { return Attribute(element, name, 1) / 255; };
    QelLight light = {};
    std::snprintf(light.name, sizeof light.name, "Infinite Light %d", number);
    light.type = kQelLightInfinite;
    light.color = {channel("R"), channel("G"), channel("B")};
    light.intensity = Attribute(element, "Brightness", 1);
    light.softness = 10 * Attribute(element, "ShadowSoftness", 0);
    element.QueryIntAttribute("CastsShadow", &light.isOn);
    light.specularOn = 1;
    light.transform = ToMatrix(
        QelPositionRecord{0, 0, 0, degrees("AngleX"), degrees("AngleY"), degrees("AngleZ")});
    light.position = TranslationOf(light.transform);
    light.target = TransformPoint(light.transform, {0, 0, -1});
    return light;
}

std::vector<QelLight> ReadLights(const TiXmlDocument& file) {
    std::vector<QelLight> lights;
    const TiXmlElement* list = file.FirstChildElement("print_preview_lights");
    if (!list) return lights;
    for (const TiXmlNode* node = list->FirstChild(); node; node = node->NextSibling()) {
        const TiXmlElement* element = node->ToElement();
        QEL_ASSERT(element, "Unexpectedly, TiXmlElement is NULL");
        if (element) lights.push_back(ReadLight(*element, static_cast<int>(lights.size()) + 1));
    }
    return lights;
}

// ---- Writing

struct ValueWriter {
    TiXmlElement* element;

    void operator()(const char* name, const float4& color) const {
        QelXMLWriteColor({color.x, color.y, color.z, color.w}, name, element);
    }
    void operator()(const char* name, float number) const {
        QelXMLWriteFloat(number, name, element);
    }
    void operator()(const char* name, bool flag) const { QelXMLWriteFlag(flag, name, element); }
    void operator()(const char* name, const QelVector3& point) const {
        QelXMLWriteVector3(point, name, element);
    }
};

} // namespace

QelControlStyles QelReadControlStyles(const TiXmlDocument* file) {
    QelControlStyles styles;
    if (!file) return styles;
    VisitSchemes(styles, [file](const char* name, auto& scheme) {
        if (const TiXmlElement* element = file->FirstChildElement(name))
            Visit(scheme, ValueReader{element});
    });
    if (file->FirstChildElement("ground_plane"))
        styles.groundPlane.printPreviewLights = ReadLights(*file);

    // Files are written for a highlight that is stronger than they say.
    const TiXmlElement* cage = file->FirstChildElement("mesh_cage");
    if (cage) styles.meshCage.faceHighlighted.w *= 1.8f;
    return styles;
}

TiXmlDocument QelWriteControlStyles(const QelControlStyles& styles) {
    TiXmlDocument file;
    QelControlStyles copy = styles; // a visit could write to it
    VisitSchemes(copy, [&file](const char* name, auto& scheme) {
        TiXmlElement element(name);
        Visit(scheme, ValueWriter{&element});
        file.InsertEndChild(element);
    });
    return file;
}
