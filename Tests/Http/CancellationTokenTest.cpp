#include <thread>

#include "Http/CancellationToken.h"
#include "Support.h"

namespace Tarvo::Http {
namespace {

TEST(CancellationToken, StaysCancelledUntilItIsReset) {
  TCancellationTokenSource source = TCancellationTokenSourceFactory::Create();
  const std::shared_ptr<ICancellationToken> token = source.Token();
  EXPECT_FALSE(token->IsCancelled());
  EXPECT_EQ(token->WaitFor(1), TWaitResult::TimeOut);
  {
    const std::jthread owner([&] {
      source.Cancel();
      source.Cancel();
    });
    EXPECT_EQ(token->WaitFor(ICancellationToken::Infinite), TWaitResult::Signaled);
  }
  EXPECT_TRUE(source.Token()->IsCancelled());
  EXPECT_EQ(token->WaitFor(0), TWaitResult::Signaled);
  source.Reset();
  EXPECT_FALSE(token->IsCancelled());
}

class TNoToken : public TObject {};

class TUnmanagedToken : public TObject, public ICancellationToken {
 public:
  int GetHandle() const override { return -1; }
  bool IsCancelled() const override { return false; }
  TWaitResult WaitFor(quint32) const override { return TWaitResult::Error; }
};

class TOwnToken : public TCancellationToken {};

TEST(CancellationToken, CanBeOfTheHostsClass) {
  const auto create = [] { TCancellationTokenSourceFactory::Create(); };
  TCancellationTokenSourceFactory::RegisterTokenClass(ClassOf<TNoToken>());
  EXPECT_EQ(MessageOf(create),
            u"Registered Token class does not implement required interface ICancellationToken"_s);
  TCancellationTokenSourceFactory::RegisterTokenClass(ClassOf<TUnmanagedToken>());
  EXPECT_EQ(MessageOf(create),
            u"Registered Token class does not implement required interface ICancellationTokenManage"_s);
  TCancellationTokenSourceFactory::RegisterTokenClass(ClassOf<TOwnToken>());
  EXPECT_TRUE(std::dynamic_pointer_cast<TOwnToken>(TCancellationTokenSourceFactory::Create().Token()));
  TCancellationTokenSourceFactory::RegisterTokenClass(ClassOf<TCancellationToken>());
}

}  // namespace
}  // namespace Tarvo::Http
