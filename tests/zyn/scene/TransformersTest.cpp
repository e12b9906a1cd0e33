#include <gtest/gtest.h>

#include "../ExpectNear.h"
#include "zyn/transformers/ConstVelocityTransformer.h"
#include "zyn/transformers/QuantumTransformer.h"

namespace {

using namespace ZYN;

void ExpectNear(const Matrix4& actual, const Matrix4& expected) {
    for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(i);
        ExpectNear(actual[i], expected[i]);
    }
}

TEST(Transformers, EditsActInTheObjectsOwnFrame) {
    const Ref<ConstTransformer> transformer(new ConstTransformer);
    transformer->scale(2, 2, 2);
    transformer->translate(1, 0, 0);
    ExpectNear(TransformPoint(transformer->getMatrix(0), {0, 0, 0, 1}), {2, 0, 0, 1});

    transformer->rotate(90, 0, 0, 5);
    ExpectNear(TransformPoint(transformer->getMatrix(0), {1, 0, 0, 1}), {2, 2, 0, 1});
    ExpectNear(transformer->getInverse(0) * transformer->getMatrix(0), Matrix4::identity());

    transformer->setIdentity();
    transformer->rotateQuaternion(0, 0, 3, 3); // of any length
    ExpectNear(TransformDirection(transformer->getMatrix(0), {1, 0, 0, 0}), {0, 1, 0, 0});
}

TEST(Transformers, RotationsAroundNothingChangeNothing) {
    const Ref<ConstTransformer> transformer(new ConstTransformer);
    transformer->translate(1, 2, 3);
    transformer->rotate(30, 0, 0, 0);
    transformer->rotateQuaternion(0, 0, 0, 0);
    ExpectNear(transformer->getMatrix(0)[3], {1, 2, 3, 1});
}

TEST(Transformers, MatrixArraysComeInBothOrders) {
    const float rows[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1};
    const Ref<ConstTransformer> transformer(new ConstTransformer);
    transformer->setMatrix(rows, false);

    float columns[16];
    transformer->getMatrixArray(columns, false);
    EXPECT_EQ(columns[3], 5);
    EXPECT_EQ(columns[7], 6);
    EXPECT_EQ(columns[11], 7);
    transformer->setMatrix(columns, true);
    ExpectNear(transformer->getMatrix(0), Matrix4::fromArray(rows));

    transformer->invert();
    ExpectNear(transformer->getMatrix(0)[3], {-5, -6, -7, 1});
    transformer->invert();
    ExpectNear(transformer->getMatrix(0)[3], {5, 6, 7, 1});
}

TEST(Transformers, OnlyTheClientsEditsCountAsChanges) {
    const Ref<ConstTransformer> transformer(new ConstTransformer);
    const uint32_t stamp = transformer->getChangeStamp();
    transformer->setMatrixRows(Matrix4::identity());
    EXPECT_EQ(transformer->getChangeStamp(), stamp);
    transformer->scale(1, 2, 3);
    EXPECT_TRUE(IsLaterStamp(transformer->getChangeStamp(), stamp));
}

TEST(Transformers, AVelocityMovesTheObjectInItsOwnFrame) {
    const Ref<ConstVelocityTransformer> transformer(new ConstVelocityTransformer);
    ExpectNear(transformer->getMatrixAtTime(2), Matrix4::identity()); // at rest to begin with

    transformer->scale(1, 1, 10);
    transformer->setVelocity({1, 2, 3, 0});
    EXPECT_TRUE(transformer->isTimeDependent());
    ExpectNear(transformer->getMatrixAtTime(2)[3], {2, 4, 60, 1});
    ExpectNear(transformer->getMatrix(2)[3], {0, 0, 0, 1});
    ExpectNear(transformer->getInverse(2)[3], {-2, -4, -6, 1});

    const BBox box = transformer->transformBBox({{0, 0, 0, 1}, {1, 1, 1, 1}}, 2);
    ExpectNear(box.mvMin, {2, 4, 60, 1});
    ExpectNear(box.mvMax, {3, 5, 70, 1});
}

TEST(Transformers, QuantumObjectsStayWhereTheyAre) {
    const Ref<QuantumTransformer> transformer(new QuantumTransformer);
    ExpectNear(transformer->getMatrix(1), Matrix4::identity());
    ExpectNear(transformer->getInverse(1), Matrix4::identity());
    ExpectNear(transformer->transformBBox({{0, 0, 0, 1}, {1, 2, 3, 1}}, 1).mvMax, {1, 2, 3, 1});
}

} // namespace
