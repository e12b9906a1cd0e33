#include "base/QelStack.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

struct Node {
    char name;
    std::vector<Node> children;
};

TEST(QelStack, WalksATreeLevelByLevel) {
    Node root{'R', {{'A', {{'C', {}}}}, {'B', {{'D', {}}}}}};
    QelStack<Node> queue;
    queue.Push(&root);
    std::string visited;
    while (!queue.IsEmpty()) {
        Node* node = queue.Pop();
        visited += node->name;
        for (Node& child : node->children)
            queue.Push(&child);
    }
    EXPECT_EQ(visited, "RABCD");
    EXPECT_EQ(queue.Pop(), nullptr);
    EXPECT_TRUE(queue.IsEmpty());
}

} // namespace
