#pragma once

#include <algorithm>
#include <vector>

namespace ZYN {

class TransformedGeometry;

// A few meshes, such as those that contain a point. Mostly there are none, and an empty set uses no
// memory and is cheap to copy.
class MeshSet {
public:
    void insert(const TransformedGeometry* mesh) {
        const auto place = std::lower_bound(mMeshes.begin(), mMeshes.end(), mesh);
        if (place == mMeshes.end() || *place != mesh) mMeshes.insert(place, mesh);
    }
    void erase(const TransformedGeometry* mesh) {
        const auto place = std::lower_bound(mMeshes.begin(), mMeshes.end(), mesh);
        if (place != mMeshes.end() && *place == mesh) mMeshes.erase(place);
    }
    bool contains(const TransformedGeometry* mesh) const {
        return std::binary_search(mMeshes.begin(), mMeshes.end(), mesh);
    }

    bool empty() const { return mMeshes.empty(); }
    size_t size() const { return mMeshes.size(); }
    auto begin() const { return mMeshes.begin(); }
    auto end() const { return mMeshes.end(); }

private:
    std::vector<const TransformedGeometry*> mMeshes;
};

} // namespace ZYN
