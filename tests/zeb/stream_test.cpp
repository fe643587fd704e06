// Streams and what they carry along.
#include "zeb/stream.hpp"

#include <sys/wait.h>
#include <unistd.h>

#include <initializer_list>
#include <thread>

#include "core/core.h"

namespace {

using testing::ElementsAre;

// A data block as chunks own them.
std::uint32_t* block(std::uint32_t value) {
    auto data = static_cast<std::uint32_t*>(wex_serv_allocate(sizeof value, 128));
    *data = value;
    return data;
}
void add_private(StreamState* stream, std::uint32_t id) {
    EXPECT_EQ(__zebAddChunk(stream, id, nullptr, block(id), 4), ZEB_OK);
}
std::vector<std::uint32_t> ids(const StreamState* stream) {
    std::vector<std::uint32_t> result;
    for (auto chunk = stream->Chunks; chunk; chunk = chunk->Next) result.push_back(chunk->Id);
    return result;
}

TEST(Stream, CreationRefusesWhatItCannotMake) {
    StreamState *mark = reinterpret_cast<StreamState*>(1), *stream = mark;
    for (BrngId id :
         std::initializer_list<BrngId>{ZEB_INTEGER_SOURCE, ZEB_DOUBLE_SOURCE, ZEB_SINGLE_SOURCE, 0x100001, 300, -5})
        EXPECT_EQ(__zebNewStreamEx(&stream, id, 0, nullptr), ZEB_BAD_GENERATOR) << id;
    EXPECT_EQ(stream, mark);
}

TEST(Stream, CopyGoesOnAlikeWithChunksReversed) {
    Stream stream(ZEB_MCG59, {7});
    stream.words(5);
    add_private(stream, 1);
    add_private(stream, 2);
    Stream copy = stream;
    EXPECT_THAT(ids(copy), ElementsAre(1, 2));
    EXPECT_NE(__zebSearchChunk(copy, 1), __zebSearchChunk(stream, 1));
    EXPECT_EQ(*static_cast<std::uint32_t*>(__zebSearchChunk(copy, 1)), 1u);
    EXPECT_EQ(copy.words(100), stream.words(100));
}

TEST(Stream, CopiedStateKeepsTheMultiplier) {
    Stream source(ZEB_MCG31M1, {5}), target(ZEB_MCG31M1, {9});
    __zebLeapfrogStream(target, 0, 3);
    add_private(target, 4);
    EXPECT_EQ(__zebCopyStreamState(target, source), ZEB_OK);
    EXPECT_THAT(ids(target), ElementsAre());
    const Words all = source.words(7);
    EXPECT_THAT(target.words(3), ElementsAre(all[0], all[3], all[6]));

    Stream other(ZEB_MCG59);
    const auto before = other.bytes();
    EXPECT_EQ(__zebCopyStreamState(other, source), ZEB_BAD_GENERATOR);
    EXPECT_EQ(other.bytes(), before);
    EXPECT_EQ(__zebLeapfrogStream(other, 0, -1), ZEB_BAD_STREAM_COUNT);
    EXPECT_EQ(__zebCopyStreamState(Stream(ZEB_WH), Stream(0x500001)), ZEB_BAD_GENERATOR);
}

TEST(Stream, DeletedTwice) {
    StreamState* stream = nullptr;
    EXPECT_EQ(__zebDeleteStream(&stream), ZEB_OK);
    ASSERT_EQ(__zebNewStreamEx(&stream, ZEB_MCG31M1, 0, nullptr), ZEB_OK);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(__zebDeleteStream(&stream), ZEB_OK);
}

// Words that a generator has computed and not handed out move along.
TEST(Stream, CopiedStateGoesOnAlike) {
    for (BrngId id : {ZEB_R250, ZEB_MRG32K3A, ZEB_WH, ZEB_SOBOL, ZEB_NIEDERR, ZEB_MT19937, ZEB_MT2203, ZEB_SFMT19937,
                      ZEB_ARS5, ZEB_PHILOX4X32X10}) {
        Stream source(id, {3}), target(id);
        source.words(7);
        target.words(2);
        EXPECT_EQ(__zebCopyStreamState(target, source), ZEB_OK);
        EXPECT_EQ(target.words(900), source.words(900)) << std::hex << id;
    }
}

TEST(Chunks, NewestFirstAndRemovedById) {
    Stream stream(ZEB_MCG31M1);
    for (std::uint32_t id : {6, 2, 6, 5}) add_private(stream, id);
    void* newest = __zebSearchChunk(stream, 6);
    EXPECT_EQ(newest, stream.state->Chunks->Next->Data);
    EXPECT_EQ(__zebGetNumChunks(stream), 4);
    EXPECT_EQ(__zebDeleteChunksById(stream, 6)->Id, 5u);
    EXPECT_THAT(ids(stream), ElementsAre(5, 2));
    EXPECT_EQ(__zebDeleteChunksById(stream, 6)->Id, 5u);
    EXPECT_EQ(__zebSearchChunk(stream, 6), nullptr);
}

TEST(Chunks, ShareDataByKey) {
    std::uint64_t key[2];
    __zebGenerateNewGlobalRODataTableEntryId(key, 99);
    EXPECT_EQ(key[1], 99u);
    GlobRODataTableEntry* entry;
    EXPECT_EQ(__zebFindGlobRODataTableEntry(&entry, key), ZEB_NO_ENTRY);
    {
        Stream first(ZEB_MCG31M1);
        EXPECT_EQ(__zebAddChunk(first, 9, key, block(1), 4), ZEB_OK);
        ASSERT_EQ(__zebFindGlobRODataTableEntry(&entry, key), ZEB_OK);
        Stream copy = first, other(ZEB_MCG59);
        std::uint32_t* left_over = block(2);
        EXPECT_EQ(__zebAddChunk(other, 3, key, left_over, 4), ZEB_OK);
        wex_serv_deallocate(left_over);
        EXPECT_EQ(entry->RefCount, 3u);
        EXPECT_EQ(__zebSearchChunk(copy, 9), __zebSearchChunk(other, 3));

        // Data of another size cannot stand in for these.
        EXPECT_EQ(__zebAddChunk(other, 4, key, wex_serv_allocate(8, 128), 8), ZEB_OK);
        EXPECT_NE(__zebSearchChunk(other, 4), __zebSearchChunk(other, 3));
        EXPECT_EQ(entry->RefCount, 3u);
    }
    EXPECT_EQ(__zebFindGlobRODataTableEntry(&entry, key), ZEB_NO_ENTRY);
    const std::uint64_t no_key[2] = {};
    EXPECT_EQ(__zebFindGlobRODataTableEntry(&entry, no_key), ZEB_NO_ENTRY);
}

TEST(Chunks, FullTableLeavesDataPrivate) {
    Stream stream(ZEB_MCG31M1);
    for (std::uint64_t i = 1; i <= 128; ++i) {
        const std::uint64_t key[2] = {i, 0};
        EXPECT_EQ(__zebAddChunk(stream, 9, key, block(0), 4), ZEB_OK);
        EXPECT_EQ(stream.state->Chunks->Key[0], i <= 127 ? i : 0);
    }
    GlobRODataTableEntry* entry;
    const std::uint64_t key[2] = {128, 0}, next[2] = {129, 0};
    EXPECT_EQ(__zebCreateGlobRODataTableEntry(&entry, key, nullptr), ZEB_OK);
    EXPECT_EQ(__zebCreateGlobRODataTableEntry(&entry, next, nullptr), ZEB_TABLE_FULL);

    StreamChunk chunk = {};
    __zebRegisterGlobRODataReference(&chunk, key);
    EXPECT_EQ(entry->RefCount, 2u);
    __zebUnregisterGlobRODataReference(key);
    __zebUnregisterGlobRODataReference(key);
    __zebDeleteChunks(stream);
    EXPECT_EQ(__zebFindGlobRODataTableEntry(&entry, key), ZEB_NO_ENTRY);
    const std::uint64_t first[2] = {1, 0};
    EXPECT_EQ(__zebFindGlobRODataTableEntry(&entry, first), ZEB_NO_ENTRY);
}

// A child process has none of the other threads, also not the one that was looking for shared data at the fork.
TEST(Chunks, ShareDataAfterForks) {
    std::vector<std::jthread> others;
    for (int i = 0; i < 2; ++i) {
        others.emplace_back([](std::stop_token stop) {
            const std::uint64_t key[2] = {1, 2};
            for (GlobRODataTableEntry* entry; !stop.stop_requested();) __zebFindGlobRODataTableEntry(&entry, key);
        });
    }
    const Words seeds = with_directions(1);
    for (int i = 0; i < 100; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(10);  // it takes microseconds
            Stream(ZEB_SOBOL, seeds);
            _exit(HasFailure());
        }
        int status;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        ASSERT_EQ(status, 0) << i;
    }
}

}  // namespace
