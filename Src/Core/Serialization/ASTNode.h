// The nodes of a syntax tree.
#pragma once

#include <memory>
#include <vector>

#include "Serialization/TextPosition.h"
#include "Utils/Enums.h"

namespace Tarvo {

// A node knows the piece of the text that it was made of. A parent owns its children; all nodes are made by
// std::make_shared.
template <class TNodeType>
class TASTNodeBase : public std::enable_shared_from_this<TASTNodeBase<TNodeType>> {
 public:
  using TNodePtr = std::shared_ptr<TASTNodeBase>;

  virtual ~TASTNodeBase() = default;

  virtual TNodeType GetNodeType() const = 0;
  bool IsType(TNodeType type) const { return GetNodeType() == type; }
  virtual bool GetIsRoot() const { return false; }
  virtual QString GetDisplayText() const { return {}; }
  virtual QString ToString() const { return EnumName(GetNodeType()); }

  TNodePtr GetParentNode() const { return FParentNode.lock(); }
  const std::vector<TNodePtr>& GetChildNodes() const { return FChildNodes; }
  void AddChildNode(const TNodePtr& node);

  const TTextPositionRange& GetTextPositionRange() const { return FRange; }
  TTextRange GetTextRange() const { return FRange.GetTextRange(); }
  void SetStartTextPosition(const TTextPosition& position) { FRange.Start = position; }
  void SetEndTextPosition(const TTextPosition& position) { FRange.End = position; }
  bool Contains(qsizetype offset) const { return GetTextRange().Contains(offset); }

  // Each answers none where there is no such node.
  TNodePtr FindAncestor(TNodeType type) const;
  TNodePtr FindNode(qsizetype offset) const;                        // the first child there
  TNodePtr FindNodeRecursive(qsizetype offset) const;               // the innermost node there
  TNodePtr FindDescendant(qsizetype offset, TNodeType type) const;  // the innermost one of the type there

 protected:
  virtual void ChildAdded(const TNodePtr&) {}

 private:
  std::weak_ptr<TASTNodeBase> FParentNode;
  std::vector<TNodePtr> FChildNodes;
  TTextPositionRange FRange;
};

template <class TNodeType>
void TASTNodeBase<TNodeType>::AddChildNode(const TNodePtr& node) {
  FChildNodes.push_back(node);
  node->FParentNode = this->weak_from_this();
  ChildAdded(node);
}

template <class TNodeType>
auto TASTNodeBase<TNodeType>::FindAncestor(TNodeType type) const -> TNodePtr {
  TNodePtr node = GetParentNode();
  while (node && !node->IsType(type)) node = node->GetParentNode();
  return node;
}

template <class TNodeType>
auto TASTNodeBase<TNodeType>::FindNode(qsizetype offset) const -> TNodePtr {
  for (const TNodePtr& child : FChildNodes)
    if (child->Contains(offset)) return child;
  return nullptr;
}

template <class TNodeType>
auto TASTNodeBase<TNodeType>::FindNodeRecursive(qsizetype offset) const -> TNodePtr {
  const TNodePtr child = FindNode(offset);
  if (!child) return nullptr;
  const TNodePtr deeper = child->FindNodeRecursive(offset);
  return deeper ? deeper : child;
}

template <class TNodeType>
auto TASTNodeBase<TNodeType>::FindDescendant(qsizetype offset, TNodeType type) const -> TNodePtr {
  const TNodePtr child = FindNode(offset);
  if (!child) return nullptr;
  if (const TNodePtr deeper = child->FindDescendant(offset, type)) return deeper;
  return child->IsType(type) ? child : nullptr;
}

}  // namespace Tarvo
