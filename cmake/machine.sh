# Sourced by ./run, ./test and ./bench: installs what a fresh Debian 12 lacks and builds a preset.
packages="git cmake ninja-build ccache pkgconf clang-19 lld-19 libclang-rt-19-dev llvm-19 libfmt-dev libgtest-dev
libbenchmark-dev libcurl4-openssl-dev zlib1g-dev libssl-dev libicu-dev liblua5.4-dev libbox2d-dev libbullet-dev
libopenal-dev libsndfile1-dev libmpg123-dev libpng-dev libturbojpeg0-dev libsdl2-dev libfreetype-dev libharfbuzz-dev
fonts-dejavu-core fonts-droid-fallback fonts-lohit-deva fonts-tlwg-loma-ttf libglu1-mesa-dev libegl-dev libgles-dev libegl-mesa0
libwslay-dev libavformat-dev libavcodec-dev libswscale-dev libswresample-dev
libgl1-mesa-dri rapidjson-dev nlohmann-json3-dev xvfb zip unzip
nginx libnginx-mod-http-dav-ext python3-pyftpdlib python3-websockets"

# All clones share the graphics driver's cache. The driver itself would make no more than the last folder of the path.
export MESA_SHADER_CACHE_DIR=${MESA_SHADER_CACHE_DIR:-~/.cache/kestrum-shaders}
mkdir -p "$MESA_SHADER_CACHE_DIR"

install_missing() {
  local installed missing
  # Asked for all that it knows: a name that it has never heard of makes dpkg-query fail.
  installed=$(dpkg-query -W -f='${Package} ${db:Status-Status}\n' | awk '$2 == "installed" {print $1}' | sort -u)
  missing=$(tr ' ' '\n' <<<"$packages" | sort -u | comm -23 - <(echo "$installed"))
  missing=$(xargs <<<"$missing")
  [ -z "$missing" ] && return
  echo "installing: $missing"
  local sudo=
  [ "$(id -u)" = 0 ] || sudo=sudo
  $sudo apt-get update -qq
  $sudo env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing >/dev/null
  # A test starts the web server itself; Debian would have it serve port 80 from now on.
  if [[ " $missing " == *" nginx "* && -d /run/systemd/system ]]; then $sudo systemctl disable --now --quiet nginx; fi
}

# configure PRESET: also finds new files. What cmake tells is worth reading only when it fails.
configure() {
  local told
  if [ -f "build/$1/build.ninja" ]; then
    # ninja configures before all else where that is due. A file that nobody makes asks for no more.
    told=$(ninja -C "build/$1" "$PWD/CMakeLists.txt" 2>&1)
  else
    told=$(cmake --preset "$1" 2>&1)
  fi || { echo "$told" >&2 && return 1; }
}

# build PRESET [TARGET...]: after configure. What failed tells why; its command of a thousand characters is left out.
build() {
  local preset=$1
  shift
  # On a terminal one line shows the progress; elsewhere it would be a line for each file.
  local quiet=--quiet clear='' line
  if [ -t 1 ]; then quiet='' clear=$'\r\e[K'; fi
  (cd "build/$preset" && ninja -j "${JOBS:-$(nproc)}" $quiet "$@") | {
    while IFS= read -r line; do
      case $line in
        '['*/*']'*) printf '%s%.79s' "$clear" "$line" ;;
        FAILED:*) read -r || true ;;
        'ninja: build stopped'* | 'ninja: no work'*) ;;
        *) printf '%s%s\n' "$clear" "$line" ;;
      esac
    done
    printf %s "$clear"
  }
}
