#!/bin/sh
# stamp.sh FILE FLAGS   writes the stamp of the platform: made of its public headers, less their comments, and the flags.
# Games carry the stamp that they were built with, and the loader refuses those of another platform.
set -e
sum=$({ echo "$2"; find $(ls -d engine packages 2>/dev/null) -name '*.h' -not -path '*/tests/*' -not -path '*/internal/*' |
  LC_ALL=C sort | xargs sed -sE '1F; /^\s*(\/\/.*)?$/d; s/^([^"]*)\s\/\/ .*$/\1/; s/\s+\/\/ [^"]*$//; s/\s+$//'; } | sha256sum)
cat > "$1.new" <<EOF
extern "C" [[gnu::used, gnu::visibility("hidden"), gnu::section("kestrum.stamp"), clang::no_sanitize("address")]]
const char rtStamp[] = "${sum%% *}";
EOF
cmp -s "$1.new" "$1" && rm "$1.new" || mv "$1.new" "$1"
