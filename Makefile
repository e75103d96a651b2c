# Everything a newcomer needs: "make run" and "make test" install, build and start.
.PHONY: run demo test build bench packages test-server check-memory clean
TARGETS = all

run: packages
	@scripts/run Zeltlite

# The program on a site of simulated panels, with settings and a database of its own.
demo: packages
	@scripts/run demonstration build/demonstration

# What was configured in another folder is configured anew.
configure = @cmake --preset $(1) >build.log 2>&1 || cmake --fresh --preset $(1) >build.log 2>&1 || { cat build.log; exit 1; }

test: build test-server
	@ctest --preset default

build: packages
	$(call configure,default)
	@cmake --build --preset default --target $(TARGETS)

bench: build test-server
	@build/bin/bench

check-memory: test-server
	$(call configure,sanitize)
	@cmake --build --preset sanitize
	@scripts/with-sanitizers build-sanitize/reports ctest --preset sanitize

packages:
	@scripts/install-packages

# Without it the tests that need a server fail, and the others still run.
test-server: packages
	-@scripts/fetch-test-server >/dev/null

clean:
	@rm -rf build build-sanitize build.log
