# The commands of the README. The build itself is described in CMakeLists.txt.

JOBS ?= $(shell nproc)
FUZZ_SECONDS ?= 180
FILE = build/lumbra/bin/Data/dbdemos.db3

.PHONY: all run test bench fuzz debs format packages lumbra-packages clean

all: build/release/build.ninja
	cmake --build --preset release --parallel $(JOBS) --target programs_all

run: export FILE := $(FILE)
run: build/lumbra/build.ninja
	cmake --build build/lumbra --parallel $(JOBS) --target lumbra
	@build/lumbra/bin/lumbra "$$FILE"

test: build/test/build.ninja
	@scripts/install-azurite
	@scripts/run-tests $(JOBS) '$(ONLY)'

bench: build/release/build.ninja
	cmake --build --preset release --parallel $(JOBS) --target benchmarks_all
	@scripts/run-benchmarks build/release/benchmarks

# The Debian packages. PUBLISHER_KEY names the public key that updates are checked with; without it they are off.
debs: build/release/build.ninja
	TORVALE_PUBLISHER_KEY="$(abspath $(PUBLISHER_KEY))" cmake --build --preset release --parallel $(JOBS) --target debs_all

# Each target keeps its corpus, and any input that fails, beside its program.
fuzz: build/fuzz/build.ninja
	cmake --build build/fuzz --parallel $(JOBS) --target fuzzers_all
	for name in splitter classifier parser; do \
	    fuzzer=build/fuzz/fuzzers/fuzz_$$name; mkdir -p $$fuzzer.corpus; \
	    $$fuzzer -max_total_time=$(FUZZ_SECONDS) -timeout=10 -artifact_prefix=$$fuzzer. \
	        $$fuzzer.corpus fuzz/sql/seeds || exit 1; \
	done

format: packages
	git ls-files -z --cached --others --exclude-standard '*.h' '*.cpp' | xargs -0 -n 40 -P $(JOBS) clang-format-14 -i

packages:
	@scripts/install-packages

lumbra-packages:
	@scripts/install-packages --section lumbra

build/lumbra/build.ninja: CMakePresets.json | lumbra-packages
	cmake --preset lumbra

build/%/build.ninja: CMakePresets.json | packages
	cmake --preset $*

clean:
	rm -rf build
